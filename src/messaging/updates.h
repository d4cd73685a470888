#pragma once
#include <QCoroTask>
#include <QString>
#include <optional>

// Newer versions of the program, and where its maker is found.

struct UpdateInfo {
    QString version;
    QString url;  ///< where to get it
    bool operator==(const UpdateInfo&) const = default;
};

/// Asks the maker's web site once for a newer version. A failure is like none.
QCoro::Task<std::optional<UpdateInfo>> findUpdate();

QString ownVersion();
QString makerSite();                   ///< the maker's home address
QString supportAddress();              ///< the maker's e-mail address for questions
// Than this program; only the first three numbers count.
bool isNewer(const QString& version);
bool isEarlier(const QString& version);
