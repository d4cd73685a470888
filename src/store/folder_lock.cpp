#include "store/folder_lock.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QSysInfo>
#include <atomic>
#include <optional>

#ifdef Q_OS_WIN
#include <windows.h>
#endif

#include "models/json_read.h"
#include "store/folder_guard.h"
#include "util/files.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace {

constexpr auto kLife = std::chrono::seconds(180);
constexpr int kMissedRefreshes = 3;

struct Lock {
    QString session;  ///< empty: the lock cannot be read, and whose it is nobody knows
    QString pc, since;
    std::optional<DateTime> at;
    QString machine;
    qint64 process = 0;
    QString started;  ///< that process; empty in locks of older versions
};

/// This computer since it was switched on. The host's name is part of it, since PCs set up from one image share the rest.
QString thisMachine() {
    const QByteArray id = QSysInfo::machineUniqueId() + QSysInfo::bootUniqueId();
    if (id.isEmpty()) return {};
    const QByteArray all = id + '\n' + QSysInfo::machineHostName().toUtf8();
    return QString::fromLatin1(QCryptographicHash::hash(all, QCryptographicHash::Sha256).toHex().left(16));
}

/// When a process began, as the system counts it; empty when there is none of that number.
QString startOf(qint64 process) {
#ifdef Q_OS_WIN
    // A process that it refuses to open belongs to another user, and so does that user's data folder.
    const HANDLE handle = OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION | SYNCHRONIZE, FALSE, DWORD(process));
    if (!handle) return {};
    FILETIME begun{}, ended, kernel, user;
    GetProcessTimes(handle, &begun, &ended, &kernel, &user);
    const bool isRunning = WaitForSingleObject(handle, 0) == WAIT_TIMEOUT;
    CloseHandle(handle);
    return isRunning ? QString::number(quint64(begun.dwHighDateTime) << 32 | begun.dwLowDateTime) : QString();
#else
    QFile stat(QStringLiteral("/proc/%1/stat").arg(process));
    if (!stat.open(QIODevice::ReadOnly)) return {};
    const QByteArray all = stat.readAll();  // the program's name in it may hold anything but a last bracket
    const QList<QByteArray> fields = all.sliced(all.lastIndexOf(')') + 1).simplified().split(' ');
    // What has ended keeps its number until its parent takes notice.
    return fields.size() < 20 || fields[0] == "Z" ? QString() : QString::fromLatin1(fields[19]);
#endif
}

/// The number alone may belong to another program by now.
bool isRunning(const Lock& lock) {
    const QString start = startOf(lock.process);
    return !start.isEmpty() && (lock.started.isEmpty() || lock.started == start);
}

/// None when there is no lock. Throws FileError when the disk does not give it.
std::optional<Lock> readLock(const QString& path) {
    QFile file(path);
    if (!file.exists()) return {};
    if (!file.open(QIODevice::ReadOnly)) throw FileError(path, file.errorString());
    const auto broken = [&] {
        return Lock{.at = DateTime::fromMicros(file.fileTime(QFile::FileModificationTime).toMSecsSinceEpoch() * 1000)};
    };
    try {
        const auto json = parseJson(file.readAll().toStdString());
        const auto text = [&](const char* key) {
            return json.is_object() ? models::text(json.get_object().if_contains(key)) : QString();
        };
        if (text("session").isEmpty()) return broken();
        return Lock{text("session"), text("device"),
                    text("since"),   DateTime::parse(text("at")),
                    text("machine"), text("process").toLongLong(),
                    text("started")};
    } catch (const JsonError&) {
        return broken();
    }
}

bool isOfThisMachine(const Lock& lock) { return lock.process > 0 && !lock.machine.isEmpty() && lock.machine == thisMachine(); }

LockHolder holderOf(const Lock& lock) {
    return {lock.pc, DateTime::parse(lock.since).value_or(lock.at.value_or(DateTime::now())).toLocal()};
}

/// The clocks of two PCs may differ either way.
bool isFresh(const Lock& lock) { return std::chrono::abs(DateTime::now() - *lock.at) < kLife; }

}  // namespace

/// What this run knows of the locks that it saw.
struct LockWatch {
    std::atomic_bool held = false;
    // Of another run's lock, as the last look found it:
    std::optional<QString> session;
    std::optional<DateTime> at;
    int missed = 0;  ///< refreshes that did not come
};

namespace {

/// A clock that jumped, as after sleep, makes a live run's lock look old. So it decides only on a lock that was
/// never seen before; from then on a run lives for as long as it refreshes its lock.
bool isLive(const Lock& lock, LockWatch& watch) {
    if (!lock.at) return false;
    const bool isHere = isOfThisMachine(lock);
    if (isHere && !isRunning(lock)) return false;  // it was killed: nobody has to wait for it

    const bool isNew = watch.session != lock.session;
    if (isNew || watch.at != lock.at) {
        watch.session = lock.session;
        watch.at = lock.at;
        watch.missed = 0;
        return !isNew || isHere || isFresh(lock);
    }
    return ++watch.missed < kMissedRefreshes || isFresh(lock);
}

/// A lock that is gone or broken since it was ours still is: another run would have written its own.
bool isOurs(const std::optional<Lock>& lock, const QString& session, const LockWatch& watch) {
    return lock && !lock->session.isEmpty() ? lock->session == session : bool(watch.held);
}

}  // namespace

FolderLock::FolderLock(const QString& folder, const QString& session, const QString& pc)
    : m_folder(folder),
      m_path(QDir(folder).filePath("tinkerloft.lock")),
      m_session(session),
      m_pc(pc),
      m_watch(std::make_shared<LockWatch>()) {}

std::optional<LockHolder> FolderLock::refresh() const {
    const FolderGuard guard(m_folder);
    const auto lock = readLock(m_path);
    const bool ours = isOurs(lock, m_session, *m_watch);
    if (lock && !ours && isLive(*lock, *m_watch)) {
        m_watch->held = false;
        return holderOf(*lock);
    }
    // Where a full disk refuses ours, that of a run which was killed would go on telling of it.
    if (lock && !ours) QFile::remove(m_path);
    write(ours && lock ? lock->since : QString());
    return {};
}

void FolderLock::take() const {
    const FolderGuard guard(m_folder);
    write({});
}

std::optional<LockHolder> FolderLock::whileOurs(const std::function<void(FolderGuard*)>& work) const {
    if (!isUsed()) {
        work(nullptr);
        return {};
    }
    FolderGuard guard(m_folder);
    const auto lock = readLock(m_path);
    if (lock && !isOurs(lock, m_session, *m_watch)) {
        m_watch->held = false;
        return holderOf(*lock);
    }
    if (!lock || lock->session.isEmpty()) write({});
    work(&guard);
    return {};
}

void FolderLock::release() const {
    try {
        const FolderGuard guard(m_folder);
        m_watch->held = false;
        const auto lock = readLock(m_path);
        if (lock && lock->session == m_session) QFile::remove(m_path);
    } catch (const FileError&) {
        // It goes stale by itself.
    }
}

void FolderLock::write(const QString& since) const {
    // In UTC: the other PC may live in another time zone, and local times repeat an hour in autumn.
    const DateTime now = DateTime::now().toUtc();
    JsonWriter json;
    json.beginObject();
    json.key("session").value(m_session);
    json.key("device").value(m_pc);
    json.key("since").value(since.isEmpty() ? now.toIso() : since);
    json.key("at").value(now);
    json.key("machine").value(thisMachine());
    json.key("process").value(QString::number(QCoreApplication::applicationPid()));
    json.key("started").value(startOf(QCoreApplication::applicationPid()));
    json.endObject();
    writeFile(m_path, json.take(), {.temporary = m_path + "." + m_session + ".tmp"});
    m_watch->held = true;
}
