#include <QRegularExpression>
#include <QSet>

#include "l10n/l10n.h"
#include "store/app_store.h"
#include "store/demo_data.h"
#include "store/folder_guard.h"
#include "util/numbers.h"

namespace {

const NumberSeries& seriesOf(NumberKind kind, const AppSettings& settings) {
    const bool isShared = kind == NumberKind::creditNote && settings.creditNotesInInvoiceSeries();
    return numberSeries[int(isShared ? NumberKind::invoice : kind)];
}

constexpr qint64 kLargestNumber = 999'999'999'999'999;

/// Calls visit(kind, number) for each number that is taken. Samples keep theirs when they are deleted.
template <class Visit>
void eachTaken(const ShopData& data, Visit visit) {
    eachNumber(data, [&](NumberKind kind, const QString& number, const QString&) { visit(kind, number); });
    for (const QString& id : data.settings.demoIds) {
        if (id.startsWith(sampleJobNumber)) visit(NumberKind::job, id.mid(sampleJobNumber.size()));
        if (id.startsWith(sampleOrderNumber)) visit(NumberKind::order, id.mid(sampleOrderNumber.size()));
    }
}

}  // namespace

QString AppStore::issueNumber(NumberKind kind, std::optional<DateTime> at) {
    const DateTime date = at.value_or(DateTime::now());
    QString number;
    whileHolding([&](FolderGuard* guard) {
        if (m_memberClient) {  // its counter lies in this folder, too
            number = m_memberClient->nextTempNumber();
            return;
        }
        AppSettings& settings = m_data.settings;
        // Another run may have been here and gone without saving.
        if (guard) raiseCounters(settings, guard->nextAfterOthers(m_session));
        passTakenNumbers(kind, date);
        const auto next = seriesOf(kind, settings).next;
        if (settings.*next > kLargestNumber)
            throw ShopError(tr("This number series has ended. Set its next number in Settings."));

        AppSettings after = settings;
        ++(after.*next);
        if (guard) guard->note({m_session, m_writes + 1, countersOf(after)});
        number = formatNumber(kind, (settings.*next)++, date);
    });
    return number;
}

void AppStore::passTakenNumbers(NumberKind kind, DateTime date) {
    qint64& next = m_data.settings.*seriesOf(kind, settings()).next;
    if (settings().demoIds.isEmpty() && !m_takenNumbers.mayHold(formatNumber(kind, next, date), m_data)) return;
    QSet<QString> used;
    eachTaken(m_data, [&](NumberKind other, const QString& number) {
        if (booksOf(other) == booksOf(kind)) used << number;
    });
    while (used.contains(formatNumber(kind, next, date))) ++next;
}

QString AppStore::formatNumber(NumberKind kind, qint64 number, DateTime date) const {
    const NumberSeries& series = seriesOf(kind, settings());
    const QString prefix = series.prefixIn(settings());
    const QString text = QString("%1-%2").arg(date.year()).arg(number, series.digits, 10, QChar('0'));
    return prefix.isEmpty() ? text : prefix + "-" + text;
}

bool AppStore::isTempNumber(const QString& number) {
    static const QRegularExpression ofSeriesT("\\AT-20[0-9]{2}-[0-9]{4,}\\z");
    return number.startsWith("T-") && !ofSeriesT.match(number).hasMatch();
}

bool AppStore::canContinueWith(NumberKind kind, qint64 number) const {
    const NumberSeries& series = numberSeries[int(kind)];
    if (!series.nextName || number < 1 || number > kLargestNumber) return false;
    const qint64 next = settings().*series.next;
    if (number >= next || next > kLargestNumber || !hasRealDocuments()) return true;
    // What was typed wrongly can be taken back as long as nothing got a number from there on. A job may have been deleted,
    // and its label be out.
    bool isFree = booksOf(kind) == NumberKind::invoice;
    eachTaken(m_data, [&](NumberKind other, const QString& taken) {
        if (&seriesOf(other, settings()) == &series && toWhole(taken.section('-', -1)) >= number) isFree = false;
    });
    return isFree;
}

bool AppStore::setNextNumber(NumberKind kind, qint64 number) {
    require(Permission::prices);
    requireMainPc();
    if (!canContinueWith(kind, number)) return false;
    const NumberSeries& series = numberSeries[int(kind)];
    qint64& next = m_data.settings.*series.next;
    if (number == next) return true;
    next = number;
    log(tr("{what} set to {n}", {{"what", tr(series.nextName)}, {"n", number}}));
    changed();
    return true;
}

void AppStore::giveNumbersBack(const ShopData& before) {
    for (const NumberSeries& series : numberSeries) {
        const auto usedIn = [&](const ShopData& data) {
            QSet<qint64> used;
            eachTaken(data, [&](NumberKind kind, const QString& number) {
                if (&seriesOf(kind, settings()) == &series) used << toWhole(number.section('-', -1));
            });
            return used;
        };
        const QSet<qint64> free = usedIn(before) - usedIn(m_data);
        qint64& next = m_data.settings.*series.next;
        while (next > 1 && free.contains(next - 1)) --next;
    }
}

bool AppStore::hasRealDocuments() const {
    return !(jobs().isEmpty() && sales().isEmpty() && purchases().isEmpty() && orders().isEmpty() && invoices().isEmpty() &&
             cashUps().isEmpty());
}

void AppStore::requireMain() const {
    if (!canUseMain()) throw MainUnavailable();
}
