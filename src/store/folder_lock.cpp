#include "store/folder_lock.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QSysInfo>
#include <optional>

#ifdef Q_OS_WIN
#include <windows.h>
#else
#include <signal.h>

#include <cerrno>
#endif

#include "models/json_read.h"
#include "util/files.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace {

constexpr auto kLife = std::chrono::seconds(180);

struct Lock {
    QString session, device, since;
    std::optional<DateTime> at;
    QString machine;
    qint64 process = 0;
};

/// This computer since it was switched on. The host's name is part of it, since PCs set up from one image share the rest.
QString thisMachine() {
    const QByteArray id = QSysInfo::machineUniqueId() + QSysInfo::bootUniqueId();
    if (id.isEmpty()) return {};
    const QByteArray all = id + '\n' + QSysInfo::machineHostName().toUtf8();
    return QString::fromLatin1(QCryptographicHash::hash(all, QCryptographicHash::Sha256).toHex().left(16));
}

bool isRunning(qint64 process) {
#ifdef Q_OS_WIN
    const HANDLE handle = OpenProcess(SYNCHRONIZE, FALSE, DWORD(process));
    if (!handle) return GetLastError() == ERROR_ACCESS_DENIED;
    const bool running = WaitForSingleObject(handle, 0) == WAIT_TIMEOUT;
    CloseHandle(handle);
    return running;
#else
    // What has ended keeps its number until its parent takes notice.
    QFile stat(QStringLiteral("/proc/%1/stat").arg(process));
    if (stat.open(QIODevice::ReadOnly) && stat.readAll().contains(") Z ")) return false;
    return kill(pid_t(process), 0) == 0 || errno != ESRCH;
#endif
}

/// None when there is no lock; throws when there is one that cannot be read.
std::optional<Lock> readLock(const QString& path) {
    QFile file(path);
    if (!file.exists()) return {};
    if (!file.open(QIODevice::ReadOnly)) throw FileError(path, file.errorString());
    const auto json = parseJson(file.readAll().toStdString());
    if (!json.is_object()) throw JsonError("no object");
    const auto text = [&](const char* key) { return models::s(json.get_object().if_contains(key)); };
    return Lock{text("session"), text("device"),
                text("since"),   DateTime::parse(text("at")),
                text("machine"), text("process").toLongLong()};
}

/// A run of this computer that was killed: it will not refresh its lock, so nobody has to wait for it.
bool isDead(const Lock& lock) {
    return lock.process > 0 && !lock.machine.isEmpty() && lock.machine == thisMachine() && !isRunning(lock.process);
}

/// The clocks of two PCs may differ either way.
bool isLive(const Lock& lock) { return lock.at && std::chrono::abs(DateTime::now() - *lock.at) < kLife && !isDead(lock); }

}  // namespace

FolderLock::FolderLock(const QString& folder, const QString& session, const QString& device)
    : m_path(QDir(folder).filePath("tinkerloft.lock")), m_session(session), m_device(device) {}

FolderLock::Check FolderLock::refresh() const {
    try {
        const auto lock = readLock(m_path);
        const bool ours = lock && lock->session == m_session;
        if (lock && !ours && isLive(*lock))
            return {Check::HeldByOther, {lock->device, DateTime::parse(lock->since).value_or(*lock->at).toLocal()}};
        write(ours ? lock->since : QString());
        return {};
    } catch (const std::exception&) {
        return {Check::Unreadable, {}};
    }
}

void FolderLock::take() const { write({}); }

void FolderLock::release() const {
    try {
        if (const auto lock = readLock(m_path); lock && lock->session == m_session) QFile::remove(m_path);
    } catch (const std::exception&) {
        // It goes stale by itself.
    }
}

void FolderLock::write(const QString& since) const {
    // In UTC: the other PC may live in another time zone, and local times repeat an hour in autumn.
    const DateTime now = DateTime::now().toUtc();
    JsonWriter json;
    json.beginObject();
    json.key("session").value(m_session);
    json.key("device").value(m_device);
    json.key("since").value(since.isEmpty() ? now.toIso() : since);
    json.key("at").value(now);
    json.key("machine").value(thisMachine());
    json.key("process").value(QString::number(QCoreApplication::applicationPid()));
    json.endObject();
    try {
        writeFile(m_path, json.take(), {.temporary = m_path + "." + m_session + ".tmp"});
    } catch (const FileError&) {
        // The old lock stands; the next refresh tries again.
    }
}
