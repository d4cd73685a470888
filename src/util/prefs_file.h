#pragma once
#include <QString>
#include <boost/json.hpp>

// The small JSON files beside the data file in which each PC of a shop remembers things for itself.

/// "today-ID.json"; without the id while the PC has none.
QString prefsPath(const QString& folder, const QString& name, const QString& pcId);
/// What a file holds; nothing when it is missing or damaged.
boost::json::object readPrefs(const QString& path);
/// A failure is only logged: what is remembered holds until the program ends.
void writePrefs(const QString& path, const QByteArray& json);
