#include "l10n/l10n.h"
#include "link/amount_corrections.h"
#include "link/main_session.h"
#include "link/media_exchange.h"
#include "link/numbering.h"
#include "util/worker.h"

// A main computer may lose its data file and still have its journal, which knows the last version of every record.

bool MainSync::dataMissing() const {
    return m_store.unreadable() || (m_store.data().link.isEmpty() && !m_journal.entries().isEmpty());
}

/// AppStore::importBackup() notes it so.
bool MainSync::isRestored() const { return m_store.data().link == "{}" && !m_journal.entries().isEmpty(); }

void MainSync::bringBack() {
    if (!dataMissing() && !isRestored()) return;
    if (m_store.hasDemoData()) m_store.removeDemoData();
    const ShopData found = m_store.data();
    AmountCorrections moved(m_store);
    QList<RecordEdit> documents, holders;  // that the journal never had, as of a new shop that was begun meanwhile
    for (const RecordEdit& edit : editsBetween(m_published, found)) {
        if (!edit.before.isNull() || m_journal.latest(edit.key)) continue;
        moved.replaced(edit.key.collection, {}, edit.now);
        (holdsAmounts(edit.key.collection) ? holders : documents) << RecordEdit{edit.key, {}, edit.now};
    }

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
