#include <QRegularExpression>
#include <QSet>

#include "l10n/l10n.h"
#include "store/app_store.h"
#include "store/demo_data.h"
#include "util/numbers.h"

namespace {

const NumberSeries& seriesOf(NumberKind kind, const AppSettings& settings) {
    const bool isShared = kind == NumberKind::creditNote && settings.creditNotesInInvoiceSeries();
    return numberSeries[int(isShared ? NumberKind::invoice : kind)];
}

constexpr qint64 kLargestNumber = 999'999'999'999'999;

constexpr NumberKind kKinds[] = {NumberKind::job, NumberKind::invoice, NumberKind::receipt, NumberKind::creditNote,
                                 NumberKind::order};

/// Calls visit(number) for each number of this kind.
template <class Visit>
void eachNumber(const ShopData& data, NumberKind kind, Visit visit) {
    const auto all = [&](const auto& records) {
        for (const auto& record : records) visit(record.number);
    };
    const auto allOfSamples = [&](const QString& mark) {
        for (const QString& id : data.settings.demoIds)
            if (id.startsWith(mark)) visit(id.mid(mark.size()));
    };
    switch (kind) {
        case NumberKind::job:
            allOfSamples(sampleJobNumber);
            return all(data.jobs);
        case NumberKind::order:
            allOfSamples(sampleOrderNumber);
            return all(data.orders);
        case NumberKind::receipt:
            return all(data.sales);
        case NumberKind::invoice:
            all(data.invoices);
            for (const Job& job : data.jobs) {
                visit(job.invoiceNumber);
                all(job.creditedInvoices);
            }
            break;
        case NumberKind::creditNote:
            for (const Sale& sale : data.sales) all(sale.creditNotes);
            for (const Job& job : data.jobs) all(job.creditNotes);
    }
}

/// The same for each number that a new one must differ from. Invoices, receipts and credit notes stand in the same books,
/// where series without a prefix, or with the same one, would meet.
template <class Visit>
void eachRival(const ShopData& data, NumberKind kind, Visit visit) {
    if (kind == NumberKind::job || kind == NumberKind::order) return eachNumber(data, kind, visit);
    for (const NumberKind other : {NumberKind::invoice, NumberKind::receipt, NumberKind::creditNote})
        eachNumber(data, other, visit);
}

}  // namespace

QString AppStore::issueNumber(NumberKind kind, std::optional<DateTime> at) {
    if (m_memberClient) {
        whileHolding([](FolderGuard*) {});  // the member's counter lies in this folder too
        return m_memberClient->nextTempNumber();
    }
    const DateTime date = at.value_or(DateTime::now());
    passTakenNumbers(kind, date);
    return formatNumber(kind, takeCounter(kind), date);
}

void AppStore::passTakenNumbers(NumberKind kind, DateTime date) {
    qint64& next = m_data.settings.*seriesOf(kind, settings()).next;
    // Samples also keep the numbers of those that went.
    if (settings().demoIds.isEmpty() && !m_takenNumbers.mayHold(formatNumber(kind, next, date), m_data)) return;
    QSet<QString> used;
    eachRival(m_data, kind, [&](const QString& other) { used << other; });
    while (used.contains(formatNumber(kind, next, date))) ++next;
}

qint64 AppStore::takeCounter(NumberKind kind) {
    const auto next = seriesOf(kind, settings()).next;
    if (settings().*next > kLargestNumber) throw ShopError(tr("This number series has ended. Set its next number in Settings."));
    return giveOut(next);
}

QString AppStore::formatNumber(NumberKind kind, qint64 number, DateTime date) const {
    const NumberSeries& series = seriesOf(kind, settings());
    const QString prefix = series.prefix ? (settings().*series.prefix).trimmed() : QString("PO");
    const QString text = QString("%1-%2").arg(date.year()).arg(number, series.digits, 10, QChar('0'));
    return prefix.isEmpty() ? text : prefix + "-" + text;
}

bool AppStore::isTempNumber(const QString& number) {
    static const QRegularExpression ofSeriesT("\\AT-20[0-9]{2}-[0-9]{4,}\\z");
    return number.startsWith("T-") && !ofSeriesT.match(number).hasMatch();
}

bool AppStore::setNextNumber(NumberKind kind, qint64 number) {
    require(Permission::prices);
    requireMainPc();
    const NumberSeries& series = numberSeries[int(kind)];
    if (!series.nextName || number < 1 || number > kLargestNumber) return false;
    qint64& next = m_data.settings.*series.next;
    if (number == next) return true;
    if (number < next && next <= kLargestNumber && hasRealDocuments()) return false;
    next = number;
    log(tr("{what} set to {n}", {{"what", tr(series.nextName)}, {"n", number}}));
    changed();
    return true;
}

void AppStore::giveNumbersBack(const ShopData& before) {
    for (const auto counter : numberCounters) {
        const auto usedIn = [&](const ShopData& data) {
            QSet<qint64> used;
            for (const NumberKind kind : kKinds)
                if (seriesOf(kind, settings()).next == counter)
                    eachNumber(data, kind, [&](const QString& number) { used << toWhole(number.section('-', -1)); });
            return used;
        };
        const QSet<qint64> free = usedIn(before) - usedIn(m_data);
        qint64& next = m_data.settings.*counter;
        while (next > 1 && free.contains(next - 1)) --next;
    }
}

void AppStore::resetCounters() {
    for (auto counter : numberCounters) m_data.settings.*counter = 1;
}

bool AppStore::hasRealDocuments() const {
    return !(jobs().isEmpty() && sales().isEmpty() && purchases().isEmpty() && orders().isEmpty() && invoices().isEmpty() &&
             cashUps().isEmpty());
}

void AppStore::requireMain() const {
    if (!canUseMain()) throw MainUnavailable();
}
