#include "util/files.h"

#include <QDir>
#include <QFileInfo>
#include <QSet>
#include "util/ids.h"

#ifdef _WIN32
#include <io.h>
#include <windows.h>

#include <QDeadlineTimer>
#include <thread>
#else
#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#endif

namespace {

constexpr auto kOwner = QFileDevice::ReadOwner | QFileDevice::WriteOwner;
constexpr auto kEveryone = kOwner | QFileDevice::ReadGroup | QFileDevice::ReadOther;

/// Makes the rename itself last. Some file systems cannot: then there is nothing more to do.
void syncFolder([[maybe_unused]] const QString& file) {
#ifndef _WIN32
    const int folder = open(nativePath(QFileInfo(file).path()).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0) return;
    fsync(folder);
    close(folder);
#endif
}

#ifdef _WIN32
constexpr int kDenied = ERROR_ACCESS_DENIED, kInUse = ERROR_SHARING_VIOLATION, kFull = ERROR_DISK_FULL;

/// Windows takes long paths only in a form of their own, without "/" and whatever is relative.
std::wstring anyLength(const QString& path) {
    QString full = QDir::toNativeSeparators(QDir::cleanPath(QFileInfo(path).absoluteFilePath()));
    if (full.size() > 240 && !full.startsWith("\\\\?\\"))
        full = full.startsWith("\\\\") ? "\\\\?\\UNC" + full.sliced(1) : "\\\\?\\" + full;
    return full.toStdWString();
}

bool isOpenElsewhere(const QString& path) {
    const HANDLE file = CreateFileW(anyLength(path).c_str(), GENERIC_READ, 0, nullptr, OPEN_EXISTING, 0, nullptr);
    if (file == INVALID_HANDLE_VALUE) return GetLastError() == ERROR_SHARING_VIOLATION;
    CloseHandle(file);
    return false;
}

void move(const QString& from, const QString& to) {
    const std::wstring source = anyLength(from), target = anyLength(to);
    // Virus scanners and indexers hold a file for a moment.
    for (const QDeadlineTimer end(std::chrono::seconds(2));;) {
        if (MoveFileExW(source.c_str(), target.c_str(), MOVEFILE_REPLACE_EXISTING)) return;
        const DWORD error = GetLastError();
        const bool mayPass = error == ERROR_SHARING_VIOLATION || error == ERROR_ACCESS_DENIED;
        if (!mayPass || QFileInfo(from).isDir() || QFileInfo(to).isDir()) throw FileError(to, qt_error_string(int(error)));
        if (end.hasExpired()) {
            throw FileError(to, qt_error_string(isOpenElsewhere(from) || isOpenElsewhere(to) ? kInUse : int(error)));
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
}
#else
constexpr int kDenied = EACCES, kInUse = ETXTBSY, kFull = ENOSPC;

void move(const QString& from, const QString& to) {
    std::error_code error;
    std::filesystem::rename(nativePath(from), nativePath(to), error);  // QFile::rename does not replace
    if (error) throw FileError(to, QString::fromLocal8Bit(error.message().c_str()));
}
#endif

}  // namespace

FileError::FileError(const QString& path, const QString& reason)
    : std::runtime_error((QDir::toNativeSeparators(path) + ": " + reason).toStdString()),
      m_denied(reason == qt_error_string(kDenied)),
      m_inUse(reason == qt_error_string(kInUse)),
      m_diskFull(reason == qt_error_string(kFull)) {}

void writeAll(QFile& file, QByteArrayView content) {
    const qint64 written = file.write(content.data(), content.size());
    if (written < 0) throw FileError(file.fileName(), file.errorString());
    if (written < content.size()) throw FileError(file.fileName(), qt_error_string(kFull));  // the file knows no reason then
}

void syncToDisk(QFile& file) {
#ifdef _WIN32
    const bool synced = file.flush() && _commit(file.handle()) == 0;
#else
    const bool synced = file.flush() && fsync(file.handle()) == 0;
#endif
    if (!synced) throw FileError(file.fileName(), qt_error_string());
}

void syncFilesIn(const QString& folder) {
#ifdef __linux__
    const int handle = open(nativePath(folder).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    const bool synced = handle >= 0 && syncfs(handle) == 0;
    const QString reason = qt_error_string();
    if (handle >= 0) close(handle);
    if (!synced) throw FileError(folder, reason);
#else
    for (const QFileInfo& info : QDir(folder).entryInfoList(QDir::Files)) {
        QFile file(info.filePath());
        if (!file.open(QIODevice::ReadWrite)) throw FileError(file.fileName(), file.errorString());
        syncToDisk(file);
    }
#endif
}

void replaceFile(const QString& from, const QString& to) {
    move(from, to);
    syncFolder(to);
}

FileReplacement::FileReplacement(const QString& path, const WriteOptions& options)
    : m_path(path), m_file(options.temporary.isEmpty() ? path + "." + newId() + ".tmp" : options.temporary) {
    // A file left over from a crash may be open to others, or a link to elsewhere.
    m_file.remove();
    const auto mode = QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered;
    if (!m_file.open(mode, options.ownerOnly ? kOwner : kEveryone)) throw FileError(m_file.fileName(), m_file.errorString());
}

FileReplacement::~FileReplacement() {
    if (!m_committed) m_file.remove();  // on a full disk its space is needed
}

void FileReplacement::write(QByteArrayView content) { writeAll(m_file, content); }

void FileReplacement::finish() {
    syncToDisk(m_file);
    m_file.close();
}

void FileReplacement::commit() { commitAs(m_path); }

void FileReplacement::commitAs(const QString& path) {
    if (m_file.isOpen()) finish();
    replaceFile(m_file.fileName(), path);
    m_committed = true;
}

QByteArray readFile(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) throw FileError(path, file.errorString());
    const QByteArray content = file.readAll();
    if (content.size() != file.size()) throw FileError(path, file.errorString());
    return content;
}

void writeFile(const QString& path, const QByteArray& content, const WriteOptions& options) {
    FileReplacement file(path, options);
    file.write(content);
    file.commit();
}

QString safeFileName(const QString& name) {
    QString safe = name;
    for (QChar& c : safe)
        if (c < u' ' || c == QChar(0x7F) || QStringView(u"/\\:*?\"<>|").contains(c)) c = u'_';
    safe = safe.trimmed();
    while (safe.endsWith(u'.') || safe.endsWith(u' ')) safe.chop(1);

    // Windows keeps these for devices, whatever ending follows.
    static const QSet<QString> devices = [] {
        QSet<QString> names{"con", "prn", "aux", "nul", "conin$", "conout$"};
        for (const QChar digit : QStringView(u"0123456789\u00B9\u00B2\u00B3"))
            names << QString("com") + digit << QString("lpt") + digit;
        return names;
    }();
    if (safe.isEmpty() || devices.contains(safe.section(u'.', 0, 0).trimmed().toLower())) safe.prepend(u'_');
    return safe;
}

std::filesystem::path nativePath(const QString& path) {
#ifdef _WIN32
    return anyLength(path);
#else
    return QFile::encodeName(path).toStdString();
#endif
}
