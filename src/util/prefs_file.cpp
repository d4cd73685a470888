#include "util/prefs_file.h"

#include <QDir>
#include <QFile>

#include "util/files.h"
#include "util/json.h"

QString prefsPath(const QString& folder, const QString& name, const QString& pcId) {
    return QDir(folder).filePath(name + (pcId.isEmpty() ? QString() : '-' + pcId) + ".json");
}

boost::json::object readPrefs(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return {};
    try {
        const boost::json::value json = parseJson(file.readAll().toStdString());
        if (json.is_object()) return json.get_object();
    } catch (const JsonError& error) {
        qWarning("%s: %s", qUtf8Printable(path), error.what());
    }
    return {};
}

void writePrefs(const QString& path, const QByteArray& json) {
    try {
        writeFile(path, json);
    } catch (const FileError& error) {
        qWarning("preferences: %s", error.what());
    }
}
