#pragma once
#include <atomic>
#include <functional>
#include <stdexcept>

#include "models/data_file.h"

// Backups as workers handle them: these functions wait for the disk. A backup is a
// zip with the data as "data.json" and every file of the media folder under "media/".
// Whatever their size, only the data and one small piece of a file are in memory.

struct BackupWriting {
    QString mediaDir;
    bool secrets = false;  ///< then only the owner may read the file
    std::function<void(qint64 size)> beforeReplacing;
    const std::atomic_bool& stop;  ///< give up: the program ends
};
/// Returns the media files that cannot be read and are left out. Throws FileError; an older file of that
/// name stays until the new one is complete.
QStringList writeBackup(const QString& path, const ShopData& data, const BackupWriting& how);

/// What a chosen file may unpack to, in bytes. One that claims less than it holds is refused all the same.
struct BackupLimits {
    qint64 file = qint64(512) << 20;
    qint64 total = qint64(4) << 30;  ///< or twice the archive's size, if that is more
};

/// A chosen file is no backup, or a broken one; what() is an English source text.
class UnusableBackup : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

bool isPlainDataFile(const QString& path);  ///< by its ending
/// Reads a backup or a plain data file. The media files go into the new folder
/// `mediaDir`, which a plain data file doesn't make. Throws UnusableBackup or FileError, and then
/// leaves no folder behind.
ShopData unpackBackup(const QString& path, const QString& mediaDir, const BackupLimits& limits = {});
/// The data alone.
ShopData readBackupData(const QString& path);

/// Puts the folder `next` in the place of `media`, which becomes `aside`. Throws FileError, and then nothing has moved.
void exchangeMedia(const QString& media, const QString& next, const QString& aside);
QString stagingFolder(const QString& media);  ///< for a new restore
QString asideFolder(const QString& media);    ///< for the media that a restore replaces
/// Brings back what a restore had put aside when the program broke off.
void recoverMedia(const QString& media);
