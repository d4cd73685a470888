#pragma once
#include <optional>

#include "models/data_file.h"
#include "store/folder_lock.h"

class QDir;

// The data file and its folder, as workers handle them: these functions wait for
// the disk, and throw FileError unless they say otherwise.

/// By what a data file is known again: each save writes an id of its own. Only a file without one goes by its looks.
struct FileStamp {
    bool exists = false;
    QString writeId;
    DateTime changedAt;
    qint64 size = 0;

    bool operator==(const FileStamp& other) const;
};
FileStamp stampOf(const QString& path);
/// Whether this run may replace the file: it knows what is in it, or wrote it itself.
bool isKnown(const FileStamp& now, const std::optional<FileStamp>& known, const QString& session);

/// What came of reading the data file; never throws.
struct LoadedData {
    std::optional<ShopData> data;  ///< none: there is no file yet, or it cannot be read
    FileStamp stamp;
    QString error;  ///< why it cannot be read
    QString copy;   ///< of a file that cannot be read, or not all of it; empty: it could not be copied either
    // As the one who reads it found the folder afterwards:
    std::optional<LockHolder> other;  ///< another run holds the data
    bool raisedNumbers = false;       ///< the data count numbers as used of which the file does not know yet
};
LoadedData loadDataFile(const QString& path);
ShopData readDataFile(const QString& path);  ///< throws JsonError, too

inline const QString kUnreadable = "unreadable", kLaterVersion = "later-version";
/// Keeps a copy of a data file of which not all can be read, before anything replaces it, and returns its path.
QString setAside(const QString& path, const QString& why = kUnreadable);

/// Clears away what crashed runs left half written: it holds the shop's secrets too. What is younger than an hour may
/// still be at work, also on another PC.
void removeLeftovers(const QDir& folder);

/// Creates the folder and its media folder, clears away what crashed runs left half
/// written, and returns the PC's id.
QString prepareDataFolder(const QString& folder);
