#include "store/folder_guard.h"

#include <QDeadlineTimer>
#include <QDir>
#include <thread>

#ifdef Q_OS_WIN
#include <io.h>
#include <windows.h>
#else
#include <sys/file.h>

#include <cerrno>
#endif

#include "models/data_file.h"
#include "util/files.h"

namespace {

constexpr auto kPatience = std::chrono::seconds(5);
constexpr int kLength = 256;  // always, so that writing needs no room on a full disk

/// False when another run holds it. Some network folders know no locks: there the lock file and the
/// data file's id, which are looked at each time, have to do.
bool tryLock(QFile& file) {
#ifdef Q_OS_WIN
    OVERLAPPED place{};
    place.OffsetHigh = 1;  // behind the content, which stays readable
    const auto handle = HANDLE(_get_osfhandle(file.handle()));
    return LockFileEx(handle, LOCKFILE_EXCLUSIVE_LOCK | LOCKFILE_FAIL_IMMEDIATELY, 0, 1, 0, &place) ||
           GetLastError() != ERROR_LOCK_VIOLATION;
#else
    return flock(file.handle(), LOCK_EX | LOCK_NB) == 0 || (errno != EWOULDBLOCK && errno != EINTR);
#endif
}

}  // namespace

QString writeIdOf(const QString& session, int write) { return session + ":" + QString::number(write); }

bool GivenNumbers::areIn(const QString& writeId) const {
    return writeId.startsWith(session + ":") && writeId.sliced(session.size() + 1).toInt() >= write;
}

bool takeOverNumbers(FolderGuard& guard, ShopData& loaded, const QString& session, int write) {
    const GivenNumbers given = guard.givenNumbers();
    const Counters saved = countersOf(loaded.settings);
    if (!given.areIn(loaded.writeId)) raiseCounters(loaded.settings, given.next);
    const Counters next = countersOf(loaded.settings);
    guard.note({session, write, next});
    return next != saved;
}

FolderGuard::FolderGuard(const QString& folder) : m_file(QDir(folder).filePath("tinkerloft.numbers")) {
    if (!m_file.open(QIODevice::ReadWrite | QIODevice::Unbuffered)) throw FileError(m_file.fileName(), m_file.errorString());
    for (const QDeadlineTimer end(kPatience); !tryLock(m_file);) {
        if (end.hasExpired()) throw FileError(m_file.fileName(), "Another program does not let go of the folder");
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

GivenNumbers FolderGuard::givenNumbers() {
    m_file.seek(0);
    const QStringList parts = QString::fromLatin1(m_file.read(kLength)).simplified().split(u' ');
    GivenNumbers numbers;
    if (parts.size() != 2 + int(numbers.next.size())) return numbers;
    numbers = {parts[0], parts[1].toInt()};
    std::ranges::transform(parts.sliced(2), numbers.next.begin(), [](const QString& next) { return next.toLongLong(); });
    return numbers;
}

Counters FolderGuard::nextAfterOthers(const QString& session) {
    const GivenNumbers given = givenNumbers();
    return given.session == session ? Counters() : given.next;
}

void FolderGuard::note(const GivenNumbers& numbers) {
    QStringList parts{numbers.session, QString::number(numbers.write)};
    for (const qint64 next : numbers.next) parts << QString::number(next);
    const QByteArray text = parts.join(u' ').toLatin1().leftJustified(kLength);
    if (!m_file.seek(0) || m_file.write(text) != text.size()) throw FileError(m_file.fileName(), m_file.errorString());
}
