#include "store/auto_backup_runner.h"

#include <QDir>
#include <QPointer>
#include <QRegularExpression>

#include "store/app_store.h"
#include "store/backup_archive.h"
#include "store/folders.h"
#include "util/files.h"
#include "util/worker.h"

using namespace std::chrono_literals;

namespace {

constexpr int kKept = 7;
constexpr auto kClockSlack = 5min;
const QString kAuto = "tinkerloft-auto-";
const QString kDate = "yyyy-MM-dd";

QDateTime clockTime(DateTime moment) { return QDateTime::fromMSecsSinceEpoch(moment.micros() / 1000); }

/// Whether the older backup may go: the newer one is of the same shop, or there was none yet in the older.
bool isSucceeded(const QString& older, const QString& newer) {
    const QSet<QString> records = beginningOf(older).oldestRecords;
    return records.isEmpty() || records.intersects(beginningOf(newer).oldestRecords);
}

/// None for one that cannot be read: it holds up no other.
std::optional<DateTime> savedAtIn(const QString& backup) {
    try {
        return beginningOf(backup).savedAt;
    } catch (const FileError& error) {
        qWarning("backup: %s", error.what());
        return {};
    }
}

/// The automatic backups of one folder: those of this PC, where several PCs share it.
class Series {
public:
    /// `last` is the last backup that the data knows of.
    Series(const QString& folder, const QString& label, DateTime now, std::optional<DateTime> last)
        : m_folder(folder), m_ending(label.isEmpty() ? ".zip" : "-" + label + ".zip"), m_now(now), m_last(last) {}
    Series in(const QString& folder, const QString& label) const { return {folder, label, m_now, m_last}; }

    QString path() const { return m_folder.filePath(name()); }

    /// Before a new file takes today's name: one that holds far more, or another shop, gets another name, and stays.
    void makeWayFor(const QString& next) const {
        keepLostWork();
        if (!QFile::exists(path())) return;
        if (QFileInfo(path()).size() > 2 * QFileInfo(next).size() || !isSucceeded(path(), next)) keep(name());
    }

    /// Deletes the oldest, but none that holds far more than today's, nor the last one of a shop that was here before.
    /// One that cannot be read stays.
    void prune() const {
        for (const QString& leftover : files(".part")) QFile::remove(m_folder.filePath(leftover));
        const QStringList files = this->files();
        const qint64 enough = 2 * QFileInfo(path()).size();
        for (qsizetype i = 0; i + kKept < files.size(); ++i) {
            const QString file = m_folder.filePath(files[i]);
            if (QFileInfo(file).size() > enough) continue;
            try {
                isSucceeded(file, m_folder.filePath(files[i + 1])) ? void(QFile::remove(file)) : keep(files[i]);
            } catch (const FileError& error) {
                qWarning("backup: %s", error.what());
            }
        }
    }

private:
    QString name() const { return kAuto + clockTime(m_now).toString(kDate) + m_ending; }
    /// Up to today's.
    QStringList files(const QString& suffix = {}) const {
        const QString ending = m_ending + suffix;
        const QRegularExpression pattern("^" + kAuto + "\\d{4}-\\d{2}-\\d{2}" + QRegularExpression::escape(ending) + "\\z");
        QStringList files = m_folder.entryList(QDir::Files, QDir::Name).filter(pattern);
        files.removeIf([this, suffix](const QString& file) { return file > name() + suffix; });
        return files;
    }
    /// An older backup was restored, or an older folder put back: the newest backup may be all that has the days since.
    void keepLostWork() const {
        const QStringList files = this->files();
        if (files.isEmpty()) return;
        const std::optional<DateTime> savedAt = savedAtIn(m_folder.filePath(files.last()));
        if (savedAt && (!m_last || *savedAt > *m_last)) keep(files.last());
    }
    void keep(const QString& file) const {
        const QString day = file.chopped(4).sliced(kAuto.size());
        moveToFreeName(m_folder.filePath(file),
                       m_folder.filePath("tinkerloft-kept-" + day + clockTime(m_now).toString("_HHmmss")));
    }

    const QDir m_folder;
    const QString m_ending;
    const DateTime m_now;
    const std::optional<DateTime> m_last;
};

QString pcLabel(const QString& pcId) {
    const QString label = plainCode(pcId).toLower();
    return label.isEmpty() ? "device" : "device-" + label.right(8);
}

void copyFile(const QString& from, const Series& to) {
    QFile source(from);
    if (!source.open(QIODevice::ReadOnly)) throw FileError(from, source.errorString());
    FileReplacement copy(to.path(), {.temporary = to.path() + ".part"});
    while (!source.atEnd()) {
        const QByteArray piece = source.read(1 << 20);
        if (piece.isEmpty()) throw FileError(from, source.errorString());
        copy.write(piece);
    }
    copy.finish();
    to.makeWayFor(copy.file().fileName());
    copy.commit();
}

/// False when there should be a second copy and it could not be made.
bool placeCopy(const Series& backups, const QString& folder, const QString& label) {
    if (folder.isEmpty()) return true;
    const QString target = QFileInfo(folder).canonicalFilePath();
    if (target.isEmpty()) return false;  // a disk that isn't plugged in, for example
    if (target == QFileInfo(QFileInfo(backups.path()).path()).canonicalFilePath()) return true;
    try {
        const Series copies = backups.in(folder, label);
        copyFile(backups.path(), copies);
        copies.prune();
        return true;
    } catch (const FileError& error) {
        qWarning("backup: no second copy: %s", error.what());
        return false;
    }
}

/// Makes the copy of a backup that lacks one and whose folder is there. False while it is still missed.
bool completedCopy(const Series& backups, const QString& folder, const QString& label, bool isMissed) {
    const QFileInfo backup(backups.path()), copy(backups.in(folder, label).path());
    const bool canCopy = QFileInfo::exists(folder) && backup.exists();
    const bool isThere = !isMissed && copy.exists() && copy.size() == backup.size();  // not that of an earlier hour
    return canCopy && !isThere ? placeCopy(backups, folder, label) : !isMissed;
}

}  // namespace

AutoBackupRunner::AutoBackupRunner(AppStore& store) : AutoBackupRunner(store, backupsFolder, backupCopyFolder) {}

AutoBackupRunner::AutoBackupRunner(AppStore& store, Folder backups, Folder copies)
    : m_store(store), m_backups(std::move(backups)), m_copies(std::move(copies)) {
    m_first.setSingleShot(true);
    m_first.setInterval(20s);
    m_hourly.setInterval(1h);
    for (QTimer* timer : {&m_first, &m_hourly}) QObject::connect(timer, &QTimer::timeout, timer, [this] { runIfDue(); });
}

void AutoBackupRunner::start() {
    if (m_hourly.isActive()) return;
    m_first.start();
    m_hourly.start();
}

void AutoBackupRunner::stop() {
    m_first.stop();
    m_hourly.stop();
}

/// None: there was no backup yet, or the clock has gone back.
std::optional<DateTime> AutoBackupRunner::lastAt(DateTime now) const {
    const auto last = m_store.settings().lastAutoBackupAt;
    return last && *last <= now + kClockSlack ? last : std::nullopt;
}

bool AutoBackupRunner::hasNews(DateTime now) const {
    if (m_store.settings().autoBackup == AutoBackup::off || m_store.memberClient() || m_store.savingStopped()) return false;
    const auto last = lastAt(now);
    return m_store.savedAt() && (!last || *m_store.savedAt() > *last);
}

bool AutoBackupRunner::isDue(DateTime now) const {
    const auto last = lastAt(now);
    return hasNews(now) && (!last || now >= last->dayAfter(m_store.settings().autoBackup == AutoBackup::weekly ? 7 : 1));
}

QCoro::Task<AutoBackupResult> AutoBackupRunner::runIfDue() {
    const DateTime now = DateTime::now();
    if (isDue(now)) co_return co_await run(now);
    co_await completeCopy();
    co_return AutoBackupResult::notDue;
}

QCoro::Task<AutoBackupResult> AutoBackupRunner::endDay() {
    const DateTime now = DateTime::now();
    if (m_store.settings().autoBackup != AutoBackup::daily || !hasNews(now)) co_return AutoBackupResult::notDue;
    co_return co_await run(now);
}

/// Of the last backup, which the user may also have made before there was a folder for copies.
QCoro::Task<> AutoBackupRunner::completeCopy() {
    const auto last = m_store.settings().lastAutoBackupAt;
    const QString folder = m_copies();
    if (m_running || !last || folder.isEmpty() || m_store.memberClient()) co_return;
    const QPointer<QTimer> here = &m_hourly;
    m_running = true;
    const auto copy = [=, backups = m_backups, label = pcLabel(m_store.pcId()), isMissed = m_store.copyMissed()] {
        try {
            return completedCopy(Series(backups(), {}, *last, last), folder, label, isMissed);
        } catch (const FileError&) {
            return !isMissed;
        }
    };
    const bool copied = co_await onWorker(copy);
    if (!here) co_return;
    m_running = false;
    m_store.noteCopy(copied);
}

QCoro::Task<AutoBackupResult> AutoBackupRunner::run(DateTime now) {
    if (m_running) co_return AutoBackupResult::notDue;
    const QPointer<QTimer> here = &m_hourly;
    m_running = true;
    bool copied = false;
    try {
        const Series backups(m_backups(), {}, now, m_store.settings().lastAutoBackupAt);
        const auto makeWay = [=](const QString& next) { backups.makeWayFor(next); };
        const DateTime at = co_await m_store.exportBackup(backups.path(), {.record = false, .beforeReplacing = makeWay});
        if (!here) co_return AutoBackupResult::failed;
        m_store.noteAutoBackup(at);  // now: the program may end before a slow disk has the copy
        copied = co_await onWorker([=, folder = m_copies(), label = pcLabel(m_store.pcId())] {
            backups.prune();
            return placeCopy(backups, folder, label);
        });
    } catch (const std::exception&) {
        if (!here) co_return AutoBackupResult::failed;
        m_running = false;
        m_store.noteAutoBackup(now, std::current_exception());
        co_return AutoBackupResult::failed;
    }
    if (!here) co_return AutoBackupResult::failed;
    m_running = false;
    m_store.noteCopy(copied);
    co_return copied ? AutoBackupResult::done : AutoBackupResult::doneWithoutCopy;
}
