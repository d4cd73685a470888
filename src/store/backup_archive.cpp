#include "store/backup_archive.h"

#include <zip.h>

#include <QDir>
#include <QThread>
#include <atomic>

#include "l10n/l10n.h"
#include "store/media_name.h"
#include "util/files.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace {

constexpr const char* kNotOurs = TL_TEXT("Not a Tinkerloft backup file");
constexpr const char* kDamaged = TL_TEXT("The backup file is damaged or incomplete.");
constexpr const char* kTooLarge = TL_TEXT("The backup is too large.");

const QString kData = "data.json";
const QString kMedia = "media/";

qint64 mostUnpacked(qint64 archiveSize, qint64 plenty) { return std::max(plenty, 2 * archiveSize); }

using Zip = std::unique_ptr<zip_t, decltype(&zip_discard)>;

// ── Writing ─────────────────────────────────────────────────────────────────────

/// Something that was to go into the archive cannot be read; libzip does not say what.
class SourceError : public FileError {
    using FileError::FileError;
};

/// Where libzip writes to: a file that takes its name only when it is complete.
class Target {
public:
    Target(FileReplacement& file, const std::atomic_bool& stop) : m_file(file), m_stop(stop) { zip_error_init(&m_error); }

    Zip open() {
        zip_error_t error;
        zip_error_init(&error);
        zip_source_t* source = zip_source_function_create(&Target::call, this, &error);
        zip_t* zip = source ? zip_open_from_source(source, ZIP_CREATE | ZIP_TRUNCATE, &error) : nullptr;
        if (!zip) {
            const QString reason = zip_error_strerror(&error);
            zip_source_free(source);
            throw FileError(m_file.file().fileName(), reason);
        }
        return Zip(zip, &zip_discard);
    }

    /// Writes all that was added.
    void close(Zip& zip) {
        if (zip_close(zip.get()) == 0) {
            std::ignore = zip.release();
            return;
        }
        if (m_failure) std::rethrow_exception(m_failure);
        throw SourceError(m_file.file().fileName(), zip_strerror(zip.get()));
    }

private:
    static zip_int64_t call(void* self, void* data, zip_uint64_t size, zip_source_cmd_t command) {
        Target& target = *static_cast<Target*>(self);
        try {
            return target.answer(data, size, command);
        } catch (...) {
            target.m_failure = std::current_exception();
            zip_error_set(&target.m_error, ZIP_ER_WRITE, 0);
            return -1;
        }
    }

    zip_int64_t answer(void* data, zip_uint64_t size, zip_source_cmd_t command) {
        QFile& file = m_file.file();
        switch (command) {
            case ZIP_SOURCE_SUPPORTS:
                return ZIP_SOURCE_SUPPORTS_WRITABLE;
            case ZIP_SOURCE_STAT:
                zip_error_set(&m_error, ZIP_ER_READ, ENOENT);  // there is no archive yet
                return -1;
            case ZIP_SOURCE_ERROR:
                return zip_error_to_data(&m_error, data, size);
            case ZIP_SOURCE_WRITE:
                if (m_stop) throw FileError(file.fileName(), "The program ends");
                m_file.write({static_cast<const char*>(data), qsizetype(size)});
                return zip_int64_t(size);
            case ZIP_SOURCE_TELL_WRITE:
                return file.pos();
            case ZIP_SOURCE_SEEK_WRITE: {
                const zip_int64_t to =
                    zip_source_seek_compute_offset(quint64(file.pos()), quint64(file.size()), data, size, &m_error);
                return to >= 0 && file.seek(to) ? 0 : -1;
            }
            case ZIP_SOURCE_BEGIN_WRITE:
            case ZIP_SOURCE_COMMIT_WRITE:
            case ZIP_SOURCE_ROLLBACK_WRITE:
            case ZIP_SOURCE_FREE:
                return 0;
            default:
                zip_error_set(&m_error, ZIP_ER_OPNOTSUPP, 0);
                return -1;
        }
    }

    FileReplacement& m_file;
    const std::atomic_bool& m_stop;
    zip_error_t m_error;
    std::exception_ptr m_failure;
};

/// Of 1 to 9: the data file takes half the time of the usual 6, and a megabyte or two more.
constexpr int deflateLevel = 3;

void add(const Zip& zip, const QString& name, zip_source_t* source, zip_int32_t compression) {
    const zip_int64_t index = source ? zip_file_add(zip.get(), name.toUtf8(), source, ZIP_FL_ENC_UTF_8) : -1;
    if (index >= 0 && zip_set_file_compression(zip.get(), zip_uint64_t(index), compression, deflateLevel) == 0) return;
    const QString reason = zip_strerror(zip.get());
    if (index < 0) zip_source_free(source);
    throw FileError(name, reason);
}

/// Without the files that are just being written: they have a name of their own until they are complete.
QFileInfoList mediaFiles(const QString& folder) {
    QFileInfoList files = QDir(folder).entryInfoList(QDir::Files, QDir::Name);
    files.removeIf([](const QFileInfo& file) { return file.suffix() == "tmp" && file.fileName().count(u'.') > 2; });
    return files;
}

bool canBeRead(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return false;
    QByteArray piece(1 << 18, Qt::Uninitialized);
    qint64 size = 0;
    while ((size = file.read(piece.data(), piece.size())) > 0) {
    }
    return size == 0;
}

void writeArchive(const QString& path, const QByteArray& data, const QFileInfoList& mediaFiles, const BackupWriting& how) {
    FileReplacement file(path, {.temporary = path + ".part", .ownerOnly = how.secrets});
    Target target(file, how.stop);
    Zip zip = target.open();
    // Photos and PDFs are compressed already.
    qint64 mediaSize = 0;
    for (const QFileInfo& media : mediaFiles) mediaSize += media.size();
    const bool mayShrink = mediaSize + data.size() <= mostUnpacked(mediaSize, how.plenty);
    const auto text = zip_source_buffer(zip.get(), data.data(), zip_uint64_t(data.size()), 0);
    add(zip, kData, text, mayShrink ? ZIP_CM_DEFLATE : ZIP_CM_STORE);
    for (const QFileInfo& media : mediaFiles)
        add(zip, kMedia + media.fileName(), zip_source_file(zip.get(), media.filePath().toUtf8(), 0, -1), ZIP_CM_STORE);
    target.close(zip);

    if (how.beforeReplacing) how.beforeReplacing(file.file().size());
    file.commit();
}

// ── Reading ─────────────────────────────────────────────────────────────────────

struct Entry {
    zip_uint64_t index;
    QString name;
    quint64 size;  ///< as the archive claims
};

class Archive {
public:
    explicit Archive(const QString& path) : m_zip(open(path), &zip_discard) {}

    /// The files of a backup; whatever else is in the archive is left out.
    QList<Entry> entries() const {
        QList<Entry> entries;
        const zip_int64_t count = zip_get_num_entries(m_zip.get(), 0);
        for (zip_uint64_t i = 0; i < zip_uint64_t(count); ++i) {
            zip_stat_t stat;
            if (zip_stat_index(m_zip.get(), i, 0, &stat) != 0) throw UnusableBackup(kDamaged);
            const QString name = QString::fromUtf8(stat.name).replace(u'\\', u'/');
            const bool ours = name == kData || (name.startsWith(kMedia) && isSafeMediaName(name.sliced(kMedia.size())));
            if (ours && stat.size > 0 && !isLink(i)) entries << Entry{i, name, stat.size};
        }
        return entries;
    }

    /// Hands out the content piece by piece.
    void read(const Entry& entry, const std::function<void(QByteArrayView)>& take) const {
        const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(m_zip.get(), entry.index, 0), &zip_fclose);
        if (!file) throw UnusableBackup(kDamaged);
        QByteArray piece(1 << 18, Qt::Uninitialized);
        while (const zip_int64_t size = zip_fread(file.get(), piece.data(), zip_uint64_t(piece.size()))) {
            if (size < 0) throw UnusableBackup(kDamaged);  // also when its checksum is wrong
            take(QByteArrayView(piece).first(size));
        }
    }

private:
    static zip_t* open(const QString& path) {
        QFile file(path);
        if (!file.open(QIODevice::ReadOnly)) throw FileError(path, file.errorString());
        const bool looksLikeZip = file.peek(2) == "PK";
        if (zip_t* zip = zip_open(path.toUtf8(), ZIP_RDONLY, nullptr)) return zip;
        throw UnusableBackup(looksLikeZip ? kDamaged : kNotOurs);
    }

    bool isLink(zip_uint64_t index) const {
        zip_uint8_t system = 0;
        zip_uint32_t attributes = 0;
        zip_file_get_external_attributes(m_zip.get(), index, 0, &system, &attributes);
        return system == ZIP_OPSYS_UNIX && (attributes >> 16 & 0170000) == 0120000;
    }

    Zip m_zip;
};

/// Counts what comes out of an archive, whatever the archive says of itself. Several threads may take from it.
class Allowance {
public:
    explicit Allowance(qint64 total) : m_total(quint64(total)) {}

    /// Hands out the content of an entry piece by piece.
    void read(const Archive& archive, const Entry& entry, const std::function<void(QByteArrayView)>& take) {
        check(m_taken + entry.size);
        archive.read(entry, [&](QByteArrayView piece) {
            check(m_taken += quint64(piece.size()));
            take(piece);
        });
    }

private:
    void check(quint64 total) const {
        if (total > m_total) throw UnusableBackup(kTooLarge);
    }

    const quint64 m_total;
    std::atomic<quint64> m_taken = 0;
};

ShopData parse(const QByteArray& json) {
    try {
        bool isShop = false;
        ShopData data = readShopData(json, &isShop);
        if (isShop) return data;
    } catch (const JsonError&) {
    }
    throw UnusableBackup(kNotOurs);
}

ShopData readPlainData(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) throw FileError(path, file.errorString());
    return parse(file.readAll());
}

ShopData unpackData(const Archive& archive, const QList<Entry>& entries, Allowance& allowance) {
    QByteArray json;
    for (const Entry& entry : entries) {
        if (entry.name != kData) continue;
        json.clear();
        allowance.read(archive, entry, [&](QByteArrayView piece) { json.append(piece); });
    }
    return parse(json);
}

/// Unpacks media on threads of its own, each with its own view of the archive.
class MediaUnpacking {
public:
    MediaUnpacking(const QString& path, const QString& folder, const QList<Entry>& entries, Allowance& allowance)
        : m_path(path), m_folder(folder), m_entries(entries), m_allowance(allowance) {
        m_threads.setMaxThreadCount(std::clamp(QThread::idealThreadCount(), 1, 4));
        for (int i = 0; i < m_threads.maxThreadCount(); ++i) m_threads.start([this] { guardedWork(); });
    }
    ~MediaUnpacking() { m_next = m_entries.size(); }  // the threads then end with their file, and are waited for

    /// Throws what went wrong.
    void finish() {
        m_threads.waitForDone();
        if (m_error) std::rethrow_exception(m_error);
    }

private:
    void guardedWork() {
        try {
            work();
        } catch (...) {
            const QMutexLocker lock(&m_mutex);
            if (!m_error) m_error = std::current_exception();
            m_next = m_entries.size();
        }
    }
    void work() {
        const Archive archive(m_path);
        for (qsizetype i = m_next++; i < m_entries.size(); i = m_next++)
            if (m_entries[i].name != kData) unpack(archive, m_entries[i]);
    }
    void unpack(const Archive& archive, const Entry& entry) {
        QFile file(QDir(m_folder).filePath(entry.name.sliced(kMedia.size())));
        if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered)) throw FileError(file.fileName(), file.errorString());
        m_allowance.read(archive, entry, [&](QByteArrayView piece) {
            if (file.write(piece.data(), piece.size()) != piece.size()) throw FileError(file.fileName(), file.errorString());
        });
    }

    const QString m_path, m_folder;
    const QList<Entry> m_entries;
    Allowance& m_allowance;
    std::atomic<qsizetype> m_next = 0;
    QMutex m_mutex;
    std::exception_ptr m_error;  ///< the first one
    QThreadPool m_threads;
};

/// Windows moves no folder while one of its files is open: then they move one by one. Returns those that could not.
QStringList moveMedia(const QString& from, const QString& to) {
    std::error_code refused;
    std::filesystem::rename(nativePath(from), nativePath(to), refused);
    if (!refused) return {};
    if (!QDir().mkpath(to)) throw FileError(to, qt_error_string());
    QStringList stayed;
    for (const QFileInfo& file : QDir(from).entryInfoList(QDir::Files)) {
        const QString path = QDir(to).filePath(file.fileName());
        if (QFile::exists(path)) continue;  // the same: a media name is never used for anything else
        std::filesystem::rename(nativePath(file.filePath()), nativePath(path), refused);
        if (refused) stayed << file.filePath();
    }
    return stayed;
}

QString momentNow() { return QString::number(DateTime::now().micros() / 1000); }

}  // namespace

QStringList writeBackup(const QString& path, const ShopData& data, const BackupWriting& how) {
    JsonWriter json(JsonWriter::Layout::Indented);
    writeShopData(json, data, how.secrets);
    const QByteArray text = json.take();

    QFileInfoList media = mediaFiles(how.mediaDir);
    QStringList missing;
    for (;;) {
        try {
            writeArchive(path, text, media, how);
            return missing;
        } catch (const SourceError&) {
            // One bad photo must not leave the shop without a backup.
            const qsizetype before = media.size();
            media.removeIf([&](const QFileInfo& file) {
                if (canBeRead(file.filePath())) return false;
                missing << file.fileName();
                return true;
            });
            if (media.size() == before) throw;
        }
    }
}

bool isPlainDataFile(const QString& path) { return path.endsWith(".json", Qt::CaseInsensitive); }

ShopData unpackBackup(const QString& path, const QString& mediaDir, qint64 plenty) {
    if (isPlainDataFile(path)) return readPlainData(path);
    if (!QDir().mkpath(mediaDir)) throw FileError(mediaDir, qt_error_string());
    try {
        const Archive archive(path);
        const QList<Entry> entries = archive.entries();
        Allowance allowance(mostUnpacked(QFileInfo(path).size(), plenty));
        MediaUnpacking media(path, mediaDir, entries, allowance);
        ShopData data = unpackData(archive, entries, allowance);
        media.finish();
        syncFilesIn(mediaDir);
        return data;
    } catch (...) {
        QDir(mediaDir).removeRecursively();
        throw;
    }
}

ShopData readBackupData(const QString& path) {
    if (isPlainDataFile(path)) return readPlainData(path);
    const Archive archive(path);
    Allowance allowance(mostUnpacked(QFileInfo(path).size(), kPlenty));
    return unpackData(archive, archive.entries(), allowance);
}

void exchangeMedia(const QString& media, const QString& next, const QString& aside) {
    moveMedia(media, aside);  // what is open may stay: nothing names it any more
    const QStringList missing = moveMedia(next, media);
    if (missing.isEmpty()) return;
    moveMedia(media, next);
    moveMedia(aside, media);
    throw FileError(missing.first(), "It could not be moved");
}

QString stagingFolder(const QString& media) { return media + ".restore-" + momentNow(); }
QString asideFolder(const QString& media) { return media + ".replaced-" + momentNow(); }

void recoverMedia(const QString& media) {
    const QDir folder = QFileInfo(media).dir();
    const QString name = QFileInfo(media).fileName();
    // The data on the disk may be that from before the restore or after it; media names are never used twice.
    for (const QFileInfo& aside : folder.entryInfoList({name + ".replaced-*"}, QDir::Dirs)) {
        try {
            if (moveMedia(aside.filePath(), media).isEmpty()) QDir(aside.filePath()).removeRecursively();
        } catch (const FileError& error) {
            qWarning("store: media stay aside: %s", error.what());
        }
    }
    for (const QFileInfo& staging : folder.entryInfoList({name + ".restore-*"}, QDir::Dirs))
        QDir(staging.filePath()).removeRecursively();
}
