#pragma once
#include <QSet>
#include <atomic>
#include <functional>
#include <stdexcept>

#include "models/data_file.h"

// Backups as workers handle them: these functions wait for the disk. A backup is a
// zip with the data as "data.json" and every file of the media folder under "media/".
// Whatever their size, only the data and one small piece of a file are in memory.

/// In bytes. An archive may unpack to as much as this, or to twice its own size. Both sides go by it: a
/// backup that would unpack to more holds its data uncompressed.
constexpr qint64 kPlenty = qint64(4) << 30;

struct BackupWriting {
    QString mediaDir;
    bool secrets = false;          ///< then only the owner may read the file
    bool namedMediaOnly = false;   ///< of the data; else all that there are
    QByteArray mainIdentity = {};  ///< of the shop's main computer; goes with the secrets
    std::function<void(const QString& finished)> beforeReplacing;
    const std::atomic_bool& stop;  ///< give up: the program ends
    qint64 plenty = kPlenty;
};
/// Returns the media files that cannot be read and are left out. Throws FileError; an older file of that
/// name stays until the new one is complete.
QStringList writeBackup(const QString& path, const ShopData& data, const BackupWriting& how);

/// A chosen file is no backup, or a broken one; what() is an English source text.
class UnusableBackup : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// Gives a finished backup the name `stem`.zip, or the next one that is free, and returns that. Throws FileError.
QString moveToFreeName(const QString& from, const QString& stem);

bool isPlainDataFile(const QString& path);  ///< by its ending
/// Reads a backup or a plain data file. The media files go into the new folder
/// `mediaDir`, which a plain data file doesn't make. Throws UnusableBackup or FileError, and then
/// leaves no folder behind. An archive that claims less than it holds is refused all the same.
ShopData unpackBackup(const QString& path, const QString& mediaDir, qint64 plenty = kPlenty);
/// The data alone.
ShopData readBackupData(const QString& path);
/// What tells which shop a backup is of, and how far it had come; nothing for what is no backup.
struct BackupBeginning {
    std::optional<DateTime> savedAt;
    QSet<QString> oldestRecords;  ///< their ids
};
/// Without reading all of it. Throws FileError.
BackupBeginning beginningOf(const QString& backup);

/// What a backup tells of itself; one that cannot be read tells nothing.
struct BackupFacts {
    std::optional<DateTime> savedAt;
    QString pcId, pcName;     ///< of the installation that wrote it
    QByteArray mainIdentity;  ///< makes a PC the main computer of its shop; empty: there is none
};
BackupFacts factsOfBackup(const QString& path);

/// Most backups hold no secrets. Those of the shop that are still good need not be typed again.
void keepSecrets(ShopData& restored, const ShopData& known);

/// Puts the folder `next` in the place of `media`, which becomes `aside`. Throws FileError, and then nothing has moved.
void exchangeMedia(const QString& media, const QString& next, const QString& aside);
QString stagingFolder(const QString& media);  ///< for a new restore
QString asideFolder(const QString& media);    ///< for the media that a restore replaces
/// Brings back what a restore had put aside when the program broke off. What cannot be moved stays aside, for the next time.
void recoverMedia(const QString& media);
