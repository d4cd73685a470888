#include "l10n/l10n.h"
#include "store/app_store.h"
#include "store/auto_backup_runner.h"
#include "store/backup_archive.h"
#include "store/folder_guard.h"
#include "util/files.h"
#include "util/turn.h"
#include "util/worker.h"

namespace {

struct Look {
    bool failed = false;
    std::optional<LockHolder> other;
    bool isOurData = true;
};

}  // namespace

void AppStore::requireWritable() const {
    if (savingStopped()) throw ShopError(tr("The data is open on another computer. Nothing can be changed here."));
}

QCoro::Task<> AppStore::checkLock() {
    if (!m_lock.isUsed()) co_return;
    const auto here = alive();
    const int loads = m_loads;
    const auto look = [lock = m_lock, path = m_dataPath, known = m_file, session = m_session]() -> Look {
        try {
            const auto other = lock.refresh();
            return {false, other, !known || isKnown(stampOf(path), known, session)};
        } catch (const FileError&) {
            return {.failed = true};
        }
    };
    const Look found = co_await onWorker(look, &m_files);
    if (!here || found.failed) co_return;  // a save would find out and tell

    if (found.other) {
        if (!m_lockHolder || m_lockHolder->since != found.other->since) loseTo(*found.other), freeze();
    } else if (readOnly()) {
        co_await leaveReadOnly();
    } else if (!found.isOurData && !m_unreadable && loads == m_loads && m_loading == 0 && !m_changedElsewhere) {
        m_changedElsewhere = true;
        emit m_notifier.changed();
    }
}

/// Every minute. What goes wrong is told like a failed save.
QCoro::Task<> AppStore::heartbeat() {
    const auto here = alive();
    try {
        co_await checkLock();
        if (here && m_unreadable && (m_changedElsewhere || !hasUnsaved())) co_await reload();
    } catch (const std::exception& error) {
        if (!here) co_return;
        noteSaveFailure(QString::fromUtf8(error.what()));
        emit m_notifier.changed();
    }
}

/// Listeners are told in a turn of their own: this may happen within an operation.
void AppStore::loseTo(const LockHolder& other) {
    m_lockHolder = other;
    m_saveTimer.stop();
    QMetaObject::invokeMethod(
        &m_notifier, [this] { emit m_notifier.changed(); }, Qt::QueuedConnection);
}

void AppStore::whileHolding(const std::function<void(FolderGuard*)>& work) {
    requireWritable();
    const auto other = m_lock.whileOurs([&](FolderGuard* guard) {
        m_changedElsewhere = guard && !m_unreadable && !isKnown(stampOf(m_dataPath), m_file, m_session);
        if (!m_changedElsewhere) work(guard);
    });
    if (other) {
        loseTo(*other);
        heartbeat();  // it may be gone already
    }
    if (m_changedElsewhere)
        QMetaObject::invokeMethod(
            &m_notifier, [this] { emit m_notifier.changed(); }, Qt::QueuedConnection);
    requireWritable();
}

/// Goes on from what the other run saved. Until that is read, this PC saves nothing.
QCoro::Task<> AppStore::leaveReadOnly() {
    const auto here = alive();
    const Turn turn(m_reloading);
    co_await turn.before();
    if (here) co_await savingEnds();
    if (!here || !readOnly()) co_return;
    co_await keepUnsaved();
    if (here) co_await onWorker([folder = m_mediaDir] { recoverMedia(folder); }, &m_files);
    const bool isRead = here && co_await load();
    if (!here) co_return;
    if (isRead || m_unreadable) {  // a damaged file is for this run to replace
        m_lockHolder.reset();
        m_changedElsewhere = false;
    }
    saveSoon();
    emit m_notifier.changed();
}

QCoro::Task<> AppStore::takeOver() {
    const auto here = alive();
    co_await onWorker([lock = m_lock] { lock.take(); });
    if (here) co_await leaveReadOnly();
}

QCoro::Task<> AppStore::resume() {
    if (m_backupRunner) m_backupRunner->start();
    if (copyMissed()) completeBackupCopy();
    if (!m_lock.isUsed()) co_return;
    if (!m_heartbeat.isActive())
        m_heartbeat.start();
    else if (readOnly())
        co_return;  // only looks a minute apart tell whether the other run is still there
    co_await checkLock();
}

QCoro::Task<> AppStore::close() {
    const auto here = alive();
    co_await flush();
    if (here && hasUnsaved() && m_heldRevision < m_workRevision) {
        try {
            co_await keepUnsaved();
        } catch (const std::exception& error) {
            qWarning("store: what was not saved is lost: %s", error.what());
        }
    }
    if (!here) co_return;
    if (m_backupRunner) m_backupRunner->stop();
    m_heartbeat.stop();
    m_saveTimer.stop();
    if (m_lock.isUsed() && !readOnly()) co_await onWorker([lock = m_lock] { lock.release(); }, &m_files);
}
