#include "l10n/l10n.h"
#include "link/amount_corrections.h"
#include "link/main_session.h"
#include "link/media_exchange.h"
#include "link/message.h"
#include "link/numbering.h"
#include "store/backup_archive.h"
#include "util/json.h"
#include "util/worker.h"

// A main computer may lose its data file and still have its journal, which knows the last version of every record.

bool MainSync::dataMissing() const {
    return m_store.unreadable() || (m_store.data().link.isEmpty() && !m_journal.entries().isEmpty());
}

/// A backup doesn't tell what is taken and not in the journal yet.
bool MainSync::isRestored() const {
    const QByteArray& link = m_store.data().link;
    return !link.isEmpty() && !link.startsWith("{\"taken\"") && !m_journal.entries().isEmpty();
}

void MainSync::bringBack() {
    if (!dataMissing() && !isRestored()) return;
    if (m_store.hasDemoData()) m_store.dropDemoData();
    const ShopData found = m_store.data();
    if (const qint64 shared = lastSharedWith(found); shared > 0)
        if (const QList<RecordEdit> edits = editsSince(shared, found); !edits.isEmpty())
            return bringTogether(found, shared, edits);

    AmountCorrections moved(m_store), undone(m_store);
    QList<RecordEdit> documents, holders;  // that the journal never had, as of a new shop that was begun meanwhile
    for (const RecordEdit& edit : editsBetween(m_published, found)) {
        const QString& list = edit.key.collection;
        if (!edit.before.isNull() || m_journal.latest(edit.key)) {
            undone.replaced(list, edit.now, edit.before);
            continue;
        }
        moved.replaced(list, {}, edit.now);
        (holdsAmounts(list) ? holders : documents) << RecordEdit{edit.key, {}, edit.now};
    }
    moveHolders(m_store, holders, undone.amounts());

    ShopData all = m_published;
    all.settings.takeFields(FieldRule::OwnPc, found.settings);
    raiseCounters(all.settings, countersOf(found.settings));
    m_store.apply(std::move(all));
    putNumbered(m_store, documents);
    m_store.move(moved.amounts());
    m_store.editRecords([&](ShopData& data) {
        putRecords(data, holders);  // with the amounts that these documents left
        data.link = takenText();
    });
    m_store.log(tr("The shop's data was brought back from the shop network"));
    m_store.arrived();
}

/// The journal's last entry that a restored backup knows too; 0: none that is known.
qint64 MainSync::lastSharedWith(const ShopData& backup) const {
    if (!isRestored()) return 0;
    const QList<qint64> rows = Message{parseJson(std::string_view(backup.link)).as_object(), {}}.numbers("journal");
    if (rows.size() < 2) return 0;
    const qint64 shared = m_journal.reaches(rows[1]) ? rows[1] : m_journal.lastSharedWith(rows);
    return m_journal.remembers(shared) ? shared : 0;
}

/// What the backup has beyond that entry, as its disk was full when it was made, or an older copy of the folder was put back
/// later. Nothing where the journal goes on from the backup.
QList<RecordEdit> MainSync::editsSince(qint64 shared, const ShopData& backup) const {
    const ShopData before = lastWord(shared).records;
    ShopData theirs = backup;
    keepSecrets(theirs, before);  // else a merge would take them from everybody
    const QList<RecordEdit> edits = editsBetween(before, theirs);
    QSet<std::pair<RecordKey, QByteArray>> known;
    for (const RecordChange& entry : m_journal.since(shared)) known << std::pair(entry.key, entry.json);
    const bool hasMore = std::ranges::any_of(edits, [&](const RecordEdit& edit) {
        // A restore changes the settings and the log.
        return edit.key != settingsKey && edit.key.collection != "activity" && !known.contains({edit.key, edit.now});
    });
    return hasMore ? edits : QList<RecordEdit>();
}

/// These edits are merged with what the journal has, as if another PC had made them.
void MainSync::bringTogether(const ShopData& backup, qint64 shared, const QList<RecordEdit>& edits) {
    const DateTime at = backup.savedAt.value_or(DateTime::now()).toUtc();
    QList<RecordChange> changes;
    for (const RecordEdit& edit : edits)
        changes << RecordChange{.key = edit.key,
                                .json = edit.now,
                                .before = edit.before,
                                .last = edit.now.isNull() ? edit.before : QByteArray(),
                                .base = shared,
                                .at = at,
                                .person = m_store.actor()};
    ShopData all = m_published;
    all.settings.takeFields(FieldRule::OwnPc, backup.settings);
    raiseCounters(all.settings, countersOf(backup.settings));
    m_store.apply(std::move(all));
    try {
        accept("backup", m_store.pcName(), changes);
    } catch (...) {  // it comes again
        m_store.apply(backup);
        throw;
    }
    m_store.editRecords([&](ShopData& data) { data.link = takenText(); });
    m_store.log(tr("The shop's data was brought back from the shop network"));
    m_store.arrived();
}

QCoro::Task<> MainHost::bringBack() {
    const QPointer<MainHost> here(this);
    m_sync->bringBack();
    co_await m_store.flush();
    if (here) emit changed();
}

int MainHost::asideOn(const QString& pcId) const {
    const auto session = std::ranges::find(m_sessions, pcId, &Session::pcId);
    return session == m_sessions.end() ? 0 : (*session)->aside;
}

void MainHost::fetchAside(const QString& pcId) {
    const auto session = std::ranges::find(m_sessions, pcId, &Session::pcId);
    if (session != m_sessions.end()) (*session)->say("takeBack");
}

/// Photos that were lost here may still be on a member.
QCoro::Task<> MainHost::askForMedia(SessionPtr session) {
    const ShopData shop = m_store.data();
    const QStringList missing = co_await onWorker([&shop, folder = m_store.mediaDir()] { return missingMedia(shop, folder); });
    if (!missing.isEmpty()) session->say("wants", [&](JsonWriter& json) { json.key("media").value(missing); });
}
