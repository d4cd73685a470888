#include "store/held_save.h"

#include <QDir>

#include "store/folders.h"
#include "util/files.h"

HeldSave::HeldSave(const QString& dataFile, const QString& writeId) {
    // The ending lets it be restored.
    if (!writeId.isEmpty()) m_path = dataFile + ".after-" + QString(writeId).replace(':', '-') + ".json";
}

HeldSave HeldSave::takeInto(LoadedData& loaded, const QString& dataFile) {
    const HeldSave held(dataFile, loaded.stamp.writeId);
    if (!loaded.data || held.isNone() || !QFile::exists(held.m_path)) return {};
    try {
        loaded.data = readDataFile(held.m_path);
        return held;
    } catch (const std::exception& error) {
        qWarning("store: %s: %s", qUtf8Printable(held.m_path), error.what());
        return {};
    }
}

void HeldSave::keepFormer(const QString& dataFile) const {
    if (!QFile::exists(former())) writeFile(former(), readFile(dataFile), {.ownerOnly = true});
}

void HeldSave::remove() const {
    QFile::remove(former());
    QFile::remove(m_path);
}

void HeldSave::putOthersAside(const QString& dataFile) const {
    const QFileInfo file(dataFile);
    for (const QFileInfo& found : file.dir().entryInfoList({file.fileName() + ".after-*.json"}, QDir::Files)) {
        if (found.fileName() == QFileInfo(m_path).fileName()) continue;
        const QString time = found.lastModified().toString("yyyy-MM-dd_HHmmss");
        const HeldSave other(found.filePath()), kept(QDir(backupsFolder()).filePath(kUnsavedBackup + time + ".json"));
        if (QFile::rename(other.m_path, kept.m_path)) QFile::rename(other.former(), kept.former());
    }
}

QList<HeldSave> HeldSave::aside() {
    QList<HeldSave> all;
    const QDir backups(backupsFolder());
    for (const QString& name : backups.entryList({kUnsavedBackup + "*.json"}, QDir::Files, QDir::Name))
        if (const HeldSave held(backups.filePath(name)); QFile::exists(held.former())) all << held;
    return all;
}

std::pair<ShopData, ShopData> HeldSave::read() const { return {readDataFile(former()), readDataFile(m_path)}; }

void HeldSave::settle() const {
    QFile::remove(former());
    QFile::rename(m_path, QString(m_path).replace("-not-saved-", "-held-"));
}

QStringList backupsOfUnsaved() {
    QStringList names =
        QDir(backupsFolder()).entryList({kUnsavedBackup + "*.zip", kUnsavedBackup + "*.json"}, QDir::Files, QDir::Name);
    for (const HeldSave& held : HeldSave::aside()) names.removeOne(QFileInfo(held.path()).fileName());
    return names;
}
