#include "store/data_folder.h"

#include <QDir>
#include <thread>

#include "util/files.h"
#include "util/json_writer.h"

namespace {

/// Half-written files hold the shop's secrets too. A younger one may still be at work, also on another PC.
void removeLeftovers(const QDir& folder) {
    const QDateTime old = QDateTime::currentDateTime().addSecs(-3600);
    for (const QFileInfo& file : folder.entryInfoList({"tinkerloft*.tmp"}, QDir::Files))
        if (file.lastModified() < old) QFile::remove(file.filePath());
}

/// An id that cannot be stored holds for this run only.
QString installationId(const QString& path) {
    QFile file(path);
    if (file.open(QIODevice::ReadOnly))
        if (const QString stored = QString::fromUtf8(file.readAll()).trimmed(); !stored.isEmpty()) return stored;
    const QString id = newId();
    try {
        writeFile(path, id.toUtf8());
    } catch (const FileError&) {
    }
    return id;
}

QByteArray readAll(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) throw FileError(path, file.errorString());
    const QByteArray content = file.readAll();
    if (content.size() != file.size()) throw FileError(path, file.errorString());
    return content;
}

/// A virus scanner or a waking network disk may hold a file back for a moment. To go on without
/// it would show an empty shop.
QByteArray readPatiently(const QString& path) {
    for (int attempt = 0;; ++attempt) {
        try {
            return readAll(path);
        } catch (const FileError&) {
            if (attempt == 8) throw;
            std::this_thread::sleep_for(std::chrono::milliseconds(250));
        }
    }
}

/// What went wrong in `work`; empty: nothing.
template <class Work>
QString errorOf(Work work) {
    try {
        work();
        return {};
    } catch (const std::exception& error) {
        return QString::fromUtf8(error.what());
    }
}

bool hasCopyAside(const QFileInfo& file) {
    const auto copies = file.dir().entryInfoList({file.fileName() + ".unreadable-*"}, QDir::Files);
    return std::ranges::any_of(
        copies, [&](const QFileInfo& copy) { return copy.size() == file.size() && copy.lastModified() >= file.lastModified(); });
}

}  // namespace

std::optional<DateTime> fileTimeOf(const QString& path) {
    std::error_code error;
    if (!std::filesystem::exists(nativePath(path), error)) {
        if (error) throw FileError(path, QString::fromLocal8Bit(error.message().c_str()));
        return {};
    }
    return DateTime::fromMicros(QFileInfo(path).lastModified().toMSecsSinceEpoch() * 1000);
}

LoadedData loadDataFile(const QString& path, OnFailure onFailure) {
    LoadedData loaded;
    loaded.error = errorOf([&] {
        loaded.fileTime = fileTimeOf(path);
        if (loaded.fileTime) loaded.data = readShopData(readPatiently(path));
    });
    if (!loaded.error.isEmpty() && onFailure == OnFailure::SetAside) loaded.asideError = errorOf([&] { setAside(path); });
    return loaded;
}

void saveDataFile(const QString& path, const ShopData& data, const QString& temporary) {
    JsonWriter json;
    writeShopData(json, data);
    writeFile(path, json.take(), {.temporary = temporary, .ownerOnly = true});
}

void setAside(const QString& path) {
    if (hasCopyAside(QFileInfo(path))) return;
    const QString copy = path + ".unreadable-" + QString::number(DateTime::now().micros() / 1000);
    writeFile(copy, readAll(path), {.ownerOnly = true});
    if (!hasCopyAside(QFileInfo(path))) throw FileError(copy, "The copy is not complete");
}

QString prepareDataFolder(const QString& folder) {
    const QDir dir(folder);
    if (!dir.mkpath("media")) throw FileError(dir.filePath("media"), qt_error_string());
    removeLeftovers(dir);
    return installationId(dir.filePath("device.id"));
}
