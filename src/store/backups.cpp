#include <QDir>
#include <QStorageInfo>

#include "l10n/l10n.h"
#include "store/app_store.h"
#include "store/auto_backup_runner.h"
#include "store/backup_archive.h"
#include "store/folder_guard.h"
#include "store/folders.h"
#include "store/named_media.h"
#include "util/files.h"
#include "util/turn.h"
#include "util/worker.h"

using std::chrono::minutes;

namespace {

bool areOfOnePc(const ShopData& restored, const ShopData& current) {
    return restored.pcId.isEmpty() ? restored.pcName == current.pcName : restored.pcId == current.pcId;
}

/// Whether the numbers that were given out since a backup are known here. They are not where the records went meanwhile:
/// they were erased, or the shop that this PC was taken out of goes on without it.
bool knowsNumbersSince(const ShopData& restored, const ShopData& current) {
    return areOfOnePc(restored, current) &&
           std::ranges::equal(countersOf(restored.settings), countersOf(current.settings), std::less_equal());
}

/// Nobody waits for it: with many photos it takes as long as all the rest.
void removeLater(const QString& folder) {
    workers()->start([=] { QDir(folder).removeRecursively(); });
}

}  // namespace

QCoro::Task<DateTime> AppStore::exportBackup(QString path, BackupOptions options) {
    if (options.record) require(Permission::reports);
    const auto here = alive();
    const QString person = m_signedIn;
    const Turn turn(m_archiving);
    co_await turn.before();
    // The running save may still delete media; those after it wait for us.
    if (here) co_await savingEnds();
    if (!here) co_return {};

    const DateTime at = DateTime::now();
    const bool record = options.record && (options.force || !savingStopped());
    ShopData snapshot = options.part ? std::move(*options.part) : m_data;  // stays here: only the UI thread lets go of records
    if (m_linkState && !options.part) snapshot.link = m_linkState();
    const QByteArray identity = options.secrets && m_mainIdentity ? m_mainIdentity() : QByteArray();
    bool isElsewhere = false;
    const bool isPart = bool(std::exchange(options.part, {}));
    const QStringList missing = co_await onWorker([&, path, options, identity, mediaDir = m_mediaDir, gone = m_gone] {
        isElsewhere = QStorageInfo(QFileInfo(path).path()) != QStorageInfo(mediaDir);
        return writeBackup(path, snapshot,
                           {.mediaDir = mediaDir,
                            .secrets = options.secrets,
                            .namedMediaOnly = isPart,
                            .mainIdentity = identity,
                            .beforeReplacing = options.beforeReplacing,
                            .stop = *gone});
    });
    if (!here) co_return at;
    m_missingInBackup = missing;
    if (!record) co_return at;
    {
        const QScopedValueRollback begun(m_doer, std::optional(person));
        log(tr("Backup exported"));
    }
    m_data.settings.lastBackupAt = DateTime::now();
    m_data.settings.backupElsewhere |= isElsewhere;
    commit(false);
    co_return at;
}

QCoro::Task<QString> AppStore::keepAll(QString name) {
    const auto here = alive();
    const QString folder = backupsFolder();
    const QString stem = QDir(folder).filePath(name + QDateTime::currentDateTime().toString("yyyy-MM-dd_HHmmss"));
    const QString unfinished = stem + "." + m_session + ".tmp";
    co_await exportBackup(unfinished, {.record = false, .secrets = true, .force = true});
    if (!here) co_return {};
    co_return co_await onWorker([=] {
        const QString finished = moveToFreeName(unfinished, stem);
        removeLeftovers(folder);  // only now: on a disk whose clock is behind, this one looked old
        return finished;
    });
}

QCoro::Task<QString> AppStore::safetyCopy() {
    requireOwner();
    return keepAll("tinkerloft-before-restore-");
}

void AppStore::requireMainPc() const {
    if (m_memberClient) throw ShopError(tr("This can only be done on the shop's main computer."));
}

QCoro::Task<Restored> AppStore::importBackup(QString path) {
    requireOwner();
    requireWritable();
    requireMainPc();
    const auto here = alive();
    const bool wasUnreadable = m_unreadable;
    if (wasUnreadable) co_await reload();  // something may have held the file for a moment
    if (!here) co_return {};
    const Turn turn(m_archiving);
    co_await turn.before();
    if (!here) co_return {};

    const QString media = m_mediaDir, staging = stagingFolder(media), aside = asideFolder(media);
    const auto stopIfReadable = [&] {
        if (wasUnreadable && !m_unreadable) throw ShopError(tr("The shop's data can be read again. Nothing was replaced."));
    };
    Restored result;
    std::exception_ptr failure;
    try {
        stopIfReadable();
        // Behind a pointer, so that the worker never holds the last handle on a record.
        const auto restored = co_await onWorker([=] { return std::make_shared<ShopData>(unpackBackup(path, staging)); });
        if (here) co_await savingEnds();
        if (!here) co_return {};
        stopIfReadable();
        // Without records here, the media may be all that is left of a shop. The shop network, too, may bring back its jobs.
        const bool keepsMedia = !holdsRecords(m_data) || (m_linkState && m_data.link.isEmpty());
        result.isOfLaterVersion = restored->isOfLaterVersion;

        // No wait between these two: whoever looks finds the data and the media of the same shop.
        const bool withMedia = QDir(staging).exists();
        whileHolding([&](FolderGuard* guard) {
            if (guard) raiseCounters(m_data.settings, guard->nextAfterOthers(m_session));  // the data file may be lost
            if (withMedia) exchangeMedia(media, staging, aside);
        });
        if (!knowsNumbersSince(*restored, m_data)) result.numbersFrom = restored->savedAt;
        try {
            co_await replaceAll(std::move(*restored));
            if (!here) co_return {};  // the next start finds out what was saved
        } catch (...) {
            // A run that took the data over finds what it needs in the folder put aside.
            m_lock.whileOurs([&](FolderGuard*) {
                if (withMedia) exchangeMedia(media, aside, staging);
            });
            throw;
        }
        if (keepsMedia) {
            co_await onWorker([=] { recoverMedia(media); });
        } else if (withMedia) {
            // It may lack photos that its records name, as one does that was written while the folder couldn't be reached.
            const ShopData restoredNow = m_data;
            co_await onWorker([&] {
                for (const QString& name : missingMedia(restoredNow, media))
                    QFile::rename(QDir(aside).filePath(name), QDir(media).filePath(name));
            });
            // Under this name the next start deletes them too, if the program ends before.
            std::error_code refused;
            std::filesystem::rename(nativePath(aside), nativePath(staging), refused);
            if (refused) removeLater(aside);
        }
    } catch (const UnusableBackup& error) {
        failure = std::make_exception_ptr(ShopFormatError(tr(error.what())));
    } catch (...) {
        failure = std::current_exception();
    }
    removeLater(staging);
    if (failure) std::rethrow_exception(failure);
    if (!here) co_return {};
    if (!hasRealDocuments()) result.numbersFrom.reset();
    const ShopData now = m_data;  // stays here: only the UI thread lets go of records
    result.lacksMedia = co_await onWorker([&] { return !missingMedia(now, media).isEmpty(); });
    co_return result;
}

QCoro::Task<> AppStore::replaceAll(ShopData restored) {
    const auto here = alive();
    const int loads = m_loads;
    const ShopData before = m_data;
    const bool wasUnsaved = hasUnsaved();
    const QString signedIn = m_signedIn;
    const QStringList mediaToDelete = std::exchange(m_mediaToDelete, {});
    const QByteArray place = placeInJournal(restored.link);
    keepSecrets(restored, m_data);
    // Numbers that this PC gave out since the backup are on paper somewhere.
    if (areOfOnePc(restored, m_data)) raiseCounters(restored.settings, countersOf(m_data.settings));
    restored.settings.lastBackupAt = DateTime::now();  // all that is here now is in that file
    restored.settings.lastAutoBackupAt = std::max(restored.settings.lastAutoBackupAt, restored.savedAt);
    apply(std::move(restored));
    if (m_data.link.isEmpty()) m_data.link = place.isEmpty() ? "{}" : place;  // the shop network adds what it knows since
    changed();
    m_mediaToDelete.clear();  // the records alone may be restored, and those from before once more
    const bool saved = co_await flush();
    if (!here) co_return;
    if (saved) co_return;

    const QString reason = m_lastError.error;
    if (loads != m_loads) throw FileError(m_dataPath, "The data was replaced meanwhile");
    apply(before);
    m_data.link = before.link;
    m_signedIn = signedIn;
    m_mediaToDelete = mediaToDelete;
    saveQuietly();
    if (!wasUnsaved) m_keptRevision = m_revision;  // all of it is in the data file
    requireWritable();
    throw FileError(m_dataPath, reason);
}

std::optional<DateTime> AppStore::lastAnyBackupAt() const {
    return std::max(settings().lastBackupAt, settings().lastAutoBackupAt);
}

bool AppStore::backupDue() const {
    if (!hasRealDocuments() && customers().isEmpty()) return false;
    const DateTime now = DateTime::now();
    // A backup from the future says only that the clock was wrong once.
    const auto isRecent = [&](std::optional<DateTime> at) { return at && *at <= now + minutes(5) && daysBetween(*at, now) <= 7; };
    return !isRecent(settings().lastBackupAt) && !isRecent(settings().lastAutoBackupAt);
}

bool AppStore::copyMissed() const { return m_copyMissed && !backupCopyFolder().isEmpty(); }

void AppStore::noteCopy(bool made) {
    if (std::exchange(m_copyMissed, !made) == made) emit m_notifier.changed();
}

QCoro::Task<> AppStore::backUpDay() {
    if (m_backupRunner) co_await m_backupRunner->endDay();
}

QCoro::Task<> AppStore::completeBackupCopy() {
    if (m_backupRunner) co_await m_backupRunner->completeCopy();
}

void AppStore::noteAutoBackup(DateTime at, std::exception_ptr error) {
    m_autoBackupError = error;
    if (error) {
        emit m_notifier.changed();
        return;
    }
    m_data.settings.lastAutoBackupAt = at;
    commit(false);
}
