#pragma once
#include <optional>

#include "models/data_file.h"

// The data file and its folder, as workers handle them: these functions wait for
// the disk, and throw FileError unless they say otherwise.

/// When the file was last changed; none when there is no such file.
std::optional<DateTime> fileTimeOf(const QString& path);

/// What came of reading the data file.
struct LoadedData {
    std::optional<ShopData> data;  ///< none: there is no file yet, or it cannot be read
    std::optional<DateTime> fileTime;
    QString error;       ///< why it cannot be read
    QString asideError;  ///< why it could not be set aside either
};
enum class OnFailure { Tell, SetAside };
LoadedData loadDataFile(const QString& path, OnFailure onFailure = OnFailure::Tell);

/// The file as a whole, with everything secret, for the owner's eyes only.
void saveDataFile(const QString& path, const ShopData& data, const QString& temporary = {});

/// Keeps a copy of a data file that cannot be read, before anything replaces it.
void setAside(const QString& path);

/// Creates the folder and its media folder, clears away what crashed runs left half
/// written, and returns the installation's id.
QString prepareDataFolder(const QString& folder);
