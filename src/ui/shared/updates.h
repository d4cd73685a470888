#pragma once
#include "ui/kit/action.h"
#include "ui/shared/notifier.h"

/// Whether the maker offers a newer version of the program.
namespace ui {

struct UpdateInfo {
    QString version;
    QString url;  ///< where to get it
    bool operator==(const UpdateInfo&) const = default;
};

/// Set when a newer version was found.
Notifier<std::optional<UpdateInfo>>& availableUpdate();

/// Asks the maker's web site once. Nobody is told of a failure.
Task<> checkForUpdate();

QString ownVersion();
QString makerSite();       ///< the maker's home address
QString supportAddress();  ///< the maker's e-mail address for questions
/// Above 0 for a version newer than this program, 0 for the same, else below. Only the first three numbers count.
int compareVersions(const QString& version);

}  // namespace ui
