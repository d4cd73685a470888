#include <QCoroFuture>
#include <QtConcurrentRun>

#include "store/app_store.h"
#include "store/auto_backup_runner.h"
#include "store/backup_archive.h"

QCoro::Task<> AppStore::checkLock() {
    if (!m_lock.isUsed()) co_return;
    const auto here = alive();
    const auto check = co_await QtConcurrent::run(&m_files, [lock = m_lock] { return lock.refresh(); });
    if (!here) co_return;

    if (check.result == FolderLock::Check::Ours && readOnly()) co_await leaveReadOnly();
    if (check.result == FolderLock::Check::HeldByOther && !readOnly()) {
        m_lockHolder = check.other;
        emit m_notifier.changed();
    }
}

/// Goes on from what the other run saved. Until that is read, this PC saves nothing.
QCoro::Task<> AppStore::leaveReadOnly() {
    const auto here = alive();
    co_await QtConcurrent::run(&m_files, recoverMedia, m_mediaDir);
    if (here && co_await load() && here) {
        m_lockHolder.reset();
        m_changedElsewhere = false;
        saveSoon();
    }
    if (here) emit m_notifier.changed();
}

QCoro::Task<> AppStore::takeOver() {
    const auto here = alive();
    co_await QtConcurrent::run(&m_files, [lock = m_lock] { lock.take(); });
    if (here) co_await leaveReadOnly();
}

QCoro::Task<> AppStore::resume() {
    if (m_backupRunner) m_backupRunner->start();
    if (!m_lock.isUsed() || m_heartbeat.isActive()) co_return;
    m_heartbeat.start();
    co_await checkLock();
}

QCoro::Task<> AppStore::close() {
    const auto here = alive();
    co_await flush();
    if (!here) co_return;
    if (m_backupRunner) m_backupRunner->stop();
    m_heartbeat.stop();
    if (m_lock.isUsed() && !readOnly()) co_await QtConcurrent::run(&m_files, [lock = m_lock] { lock.release(); });
}
