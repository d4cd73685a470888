#include "store/data_folder.h"

#include <QDir>
#include <thread>

#include "models/json_read.h"
#include "util/files.h"
#include "util/json.h"

namespace {

/// A virus scanner or a waking network disk may hold a file back for a moment. To go on without
/// it would show an empty shop.
template <class Read>
auto patiently(Read read) {
    for (int attempt = 0;; ++attempt) {
        try {
            return read();
        } catch (const FileError&) {
            if (attempt == 8) throw;
            std::this_thread::sleep_for(std::chrono::milliseconds(250));
        }
    }
}

/// One that cannot be read or stored holds for this run only: by it the PC knows its own backups.
QString pcIdIn(const QString& path) {
    try {
        const QByteArray stored = QFile::exists(path) ? patiently([&] { return readFile(path); }) : QByteArray();
        if (const QString id = QString::fromUtf8(stored).trimmed(); !id.isEmpty()) return id;
        const QString id = newId();
        writeFile(path, id.toUtf8());
        return id;
    } catch (const FileError&) {
        return newId();
    }
}

/// From the beginning of a data file, where the id stands before all that is long.
QString writeIdIn(const QByteArray& beginning) {
    try {
        JsonStream in(std::string_view(beginning.data(), size_t(beginning.size())));
        in.expect('{');
        do {
            const QString key = models::text(&in.value());
            in.expect(':');
            if (key == "settings") break;
            const QString value = models::text(&in.value());
            if (key == "writeId") return value;
        } while (in.skip(','));
    } catch (const JsonError&) {
    }
    return {};
}

/// The copy that was made of this very file, if any.
QString copyAsideOf(const QFileInfo& file, const QString& why) {
    for (const QFileInfo& copy : file.dir().entryInfoList({file.fileName() + "." + why + "-*"}, QDir::Files))
        if (copy.size() == file.size() && copy.lastModified() >= file.lastModified()) return copy.filePath();
    return {};
}

}  // namespace

bool FileStamp::operator==(const FileStamp& other) const {
    if (exists != other.exists || writeId != other.writeId) return false;
    return !writeId.isEmpty() || (changedAt == other.changedAt && size == other.size);
}

FileStamp stampOf(const QString& path) {
    std::error_code error;
    if (!std::filesystem::exists(nativePath(path), error)) {
        if (error) throw FileError(path, QString::fromLocal8Bit(error.message().c_str()));
        return {};
    }
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) throw FileError(path, file.errorString());
    const auto time = DateTime::fromMicros(file.fileTime(QFile::FileModificationTime).toMSecsSinceEpoch() * 1000);
    return {true, writeIdIn(file.read(4096)), time, file.size()};
}

bool isKnown(const FileStamp& now, const std::optional<FileStamp>& known, const QString& session) {
    return !now.exists || now == known || now.writeId.startsWith(session + ":");
}

ShopData readDataFile(const QString& path) {
    return readShopData(patiently([&] { return readFile(path); }));
}

LoadedData loadDataFile(const QString& path) {
    LoadedData loaded;
    try {
        loaded.stamp = patiently([&] { return stampOf(path); });
        if (loaded.stamp.exists) loaded.data = readDataFile(path);
    } catch (const std::exception& error) {
        loaded.error = QString::fromUtf8(error.what());
    }
    try {
        if (!loaded.error.isEmpty()) loaded.copy = setAside(path);
        if (loaded.data && loaded.data->isOfLaterVersion) loaded.copy = setAside(path, kLaterVersion);
    } catch (const FileError&) {
    }
    return loaded;
}

QString setAside(const QString& path, const QString& why) {
    if (const QString copy = copyAsideOf(QFileInfo(path), why); !copy.isEmpty()) return copy;
    // The ending lets it be restored like any data file.
    const QString copy = path + "." + why + "-" + QString::number(DateTime::now().micros() / 1000) + ".json";
    writeFile(copy, readFile(path), {.ownerOnly = true});
    if (copyAsideOf(QFileInfo(path), why).isEmpty()) throw FileError(copy, "The copy is not complete");
    return copy;
}

void removeLeftovers(const QDir& folder) {
    const QDateTime old = QDateTime::currentDateTime().addSecs(-3600);
    for (const QFileInfo& file : folder.entryInfoList({"tinkerloft*.tmp", "tinkerloft*.tmp.part"}, QDir::Files))
        if (file.lastModified() < old) QFile::remove(file.filePath());
}

/// Windows marks every file "read-only" when somebody ticks that for their folder or copies it back from a disc, and
/// replaces none of them then.
static void makeWritable(const QDir& folder) {
    for (const QFileInfo& file : folder.entryInfoList(QDir::Files))
        if (!file.permission(QFile::WriteOwner)) QFile::setPermissions(file.filePath(), file.permissions() | QFile::WriteOwner);
}

QString prepareDataFolder(const QString& folder) {
    const QDir dir(folder);
    if (!dir.mkpath("media")) throw FileError(dir.filePath("media"), qt_error_string());
    makeWritable(dir);
    removeLeftovers(dir);
    return pcIdIn(dir.filePath("device.id"));
}
