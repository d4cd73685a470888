#include "store/folders.h"

#include <QDir>
#include <QStandardPaths>

namespace {

std::function<QString()>& copyFolder() {
    static std::function<QString()> folder;
    return folder;
}

}  // namespace

QString dataFolder() {
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::AppDataLocation);
    const QString earlier = QFileInfo(folder).dir().filePath("com.tinkerloft/tinkerloft");
    const auto hasShop = [](const QString& path) { return QFile::exists(path + "/tinkerloft_data.json"); };
    return hasShop(earlier) && !hasShop(folder) ? earlier : folder;
}

QString programFolder(const QString& name) {
    const QDir documents(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
    const QString path = documents.filePath("Tinkerloft/" + name);
    QDir().mkpath(path);
    return path;
}

QString backupsFolder() { return programFolder("Backups"); }

QString backupCopyFolder() { return copyFolder() ? copyFolder()().trimmed() : QString(); }
void setBackupCopyFolder(std::function<QString()> folder) { copyFolder() = std::move(folder); }
