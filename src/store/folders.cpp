#include "store/folders.h"

#include <QDir>
#include <QStandardPaths>

#include "util/files.h"

namespace {

std::function<QString()>& copyFolder() {
    static std::function<QString()> folder;
    return folder;
}

}  // namespace

QString programFolder(const QString& name) {
    const QDir documents(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
    const QString path = documents.filePath("Tinkerloft/" + name);
    if (!QDir().mkpath(path)) throw FileError(path, qt_error_string());
    return path;
}

QString backupsFolder() { return programFolder("Backups"); }

QString backupCopyFolder() { return copyFolder() ? copyFolder()().trimmed() : QString(); }
void setBackupCopyFolder(std::function<QString()> folder) { copyFolder() = std::move(folder); }
