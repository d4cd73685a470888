/*
 * Packs the shop's data and media into one zip archive, reads such an archive or a plain JSON file
 * back, and swaps media folders around a restore. Writing builds the JSON once and puts it with
 * the media into a temporary file, which takes the final name when it is complete. Reading lists
 * the entries that belong to a backup and draws their content through one shared allowance, while
 * the calling thread parses the data and a few others unpack media. Failures leave as exceptions,
 * though the functions that just look into a backup answer some of them with an empty result. The
 * folder names made for a restore have to match the patterns by which the recovery finds
 * leftovers.
 */
#include "store/backup_archive.h"

#include <zip.h>

#include <QDir>
#include <QSet>
#include <QThread>
#include <atomic>

#include "l10n/l10n.h"
#include "models/json_read.h"
#include "store/media_name.h"
#include "store/named_media.h"
#include "util/files.h"
#include "util/json.h"
#include "util/json_writer.h"
#include "util/zip_writer.h"

namespace {

constexpr const char* kNotOurs = TL_TEXT("Not a Tinkerloft backup file");
constexpr const char* kDamaged = TL_TEXT("The backup file is damaged or incomplete.");
constexpr const char* kTooLarge = TL_TEXT("The backup is too large.");

const QString kData = "data.json";
const QString kMedia = "media/";
const QString kIdentity = "shop_link.json";
// Bounds the identity twice: by the size that the archive claims, and by what really comes out.
constexpr quint64 kMostIdentity = 16 * 1024 * 1024;

// The most that an archive may unpack to: twice its own size, but at least `plenty`. With a plenty
// of 100 MB, an archive of 30 MB may give 100 MB and one of 80 MB may give 160 MB. Writer and
// readers share this rule, so that a backup made here can be unpacked again.
qint64 mostUnpacked(qint64 archiveSize, qint64 plenty) { return std::max(plenty, 2 * archiveSize); }

// ── Writing ─────────────────────────────────────────────────────────────────────

/// Without the files that are just being written: they have a name of their own until they are complete.
QFileInfoList mediaFiles(const QString& folder) {
    QFileInfoList files = QDir(folder).entryInfoList(QDir::Files, QDir::Name);
    // Both conditions are needed: "a.jpg.x.tmp" has three dots and is left out, while a medium
    // called "a.tmp" has one and stays.
    files.removeIf([](const QFileInfo& file) { return file.suffix() == "tmp" && file.fileName().count(u'.') > 2; });
    return files;
}

// Reads to the very end, because a bad spot may lie anywhere in the file. The last read gives 0 at
// the end of the file and -1 after an error.
bool canBeRead(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return false;
    QByteArray piece(1 << 18, Qt::Uninitialized);
    qint64 size = 0;
    while ((size = file.read(piece.data(), piece.size())) > 0) {
    }
    return size == 0;
}

// Until the commit the archive grows under the ".part" name, so a failure on the way leaves the
// file at `path` as it was.
void writeArchive(const QString& path, const QByteArray& data, const QFileInfoList& mediaFiles, const BackupWriting& how) {
    FileReplacement file(path, {.temporary = path + ".part", .ownerOnly = how.secrets});
    ZipWriter zip(file, &how.stop);
    // Photos and PDFs are compressed already.
    qint64 mediaSize = 0;
    for (const QFileInfo& media : mediaFiles) mediaSize += media.size();
    // Well packed data could push the content over the limit that readers apply. With a plenty of
    // 100 MB, 10 MB of media and 200 MB of data make 210 MB, which is too much, so the data goes
    // in unpacked and the archive itself becomes large enough. With 50 MB of data the sum is 60
    // MB, and it is packed.
    const bool mayShrink = mediaSize + data.size() <= mostUnpacked(mediaSize, how.plenty);
    zip.add(kData, data, mayShrink ? ZipWriter::Packing::smaller : ZipWriter::Packing::asItIs);
    if (!how.mainIdentity.isEmpty()) zip.add(kIdentity, how.mainIdentity, ZipWriter::Packing::smaller);
    for (const QFileInfo& media : mediaFiles) zip.addFile(kMedia + media.fileName(), media.filePath());
    zip.finish();

    file.finish();
    // The new archive is complete here and the old one still has its name, so the callback can
    // compare the two and move the old one away. If it throws, nothing is replaced.
    if (how.beforeReplacing) how.beforeReplacing(file.file().fileName());
    file.commit();
}

// ── Reading ─────────────────────────────────────────────────────────────────────

struct Entry {
    // Position in the archive. It holds for every Archive opened on the same file, which lets the
    // unpacking threads use a list made by another one.
    zip_uint64_t index;
    QString name;
    quint64 size;  ///< as the archive claims
};

// A read-only view of a zip file. It owns the libzip handle, which must not be used by several
// threads at once, so each thread opens its own Archive.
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
            // Some archives use backslashes. They are replaced before the name is checked, so the
            // check sees the same name that later becomes a file name.
            const QString name = QString::fromUtf8(stat.name).replace(u'\\', u'/');
            const bool ours = name == kData || (name.startsWith(kMedia) && isSafeMediaName(name.sliced(kMedia.size())));
            // Empty entries, folders among them, and symbolic links are passed over without an
            // error.
            if (ours && stat.size > 0 && !isLink(i)) entries << Entry{i, name, stat.size};
        }
        return entries;
    }

    // Takes the exact name and applies none of the filters of entries(). The size is again the one
    // that the archive claims.
    std::optional<Entry> find(const QString& name) const {
        zip_stat_t stat;
        if (zip_stat(m_zip.get(), name.toUtf8(), 0, &stat) != 0) return {};
        return Entry{stat.index, name, stat.size};
    }

    /// Hands out the content piece by piece, or only the pieces in which it begins.
    void read(const Entry& entry, const std::function<void(QByteArrayView)>& take, int pieces = INT_MAX) const {
        const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(m_zip.get(), entry.index, 0), &zip_fclose);
        if (!file) throw UnusableBackup(kDamaged);
        // The buffer is used again for the next piece, so a view is good only during the call of
        // `take`.
        QByteArray piece(1 << 18, Qt::Uninitialized);
        for (; pieces > 0; --pieces) {
            const zip_int64_t size = zip_fread(file.get(), piece.data(), zip_uint64_t(piece.size()));
            if (size == 0) return;
            if (size < 0) throw UnusableBackup(kDamaged);  // also when its checksum is wrong
            take(QByteArrayView(piece).first(size));
        }
    }

private:
    // Opening the file with Qt first separates the two kinds of failure: a file that cannot be
    // opened gives a FileError, one with unsuitable content an UnusableBackup. The first two bytes
    // then decide whether it is called damaged or not a backup at all.
    static zip_t* open(const QString& path) {
        QFile file(path);
        if (!file.open(QIODevice::ReadOnly)) throw FileError(path, file.errorString());
        const bool looksLikeZip = file.peek(2) == "PK";
        const std::u8string name = nativePath(path).u8string();
        if (zip_t* zip = zip_open(reinterpret_cast<const char*>(name.c_str()), ZIP_RDONLY, nullptr)) return zip;
        throw UnusableBackup(looksLikeZip ? kDamaged : kNotOurs);
    }

    // Unix archivers keep the file mode in the upper 16 bits of the attributes. A link with mode
    // 0120777 leaves 0120000 under the mask, a regular file with 0100644 leaves 0100000.
    bool isLink(zip_uint64_t index) const {
        zip_uint8_t system = 0;
        zip_uint32_t attributes = 0;
        zip_file_get_external_attributes(m_zip.get(), index, 0, &system, &attributes);
        return system == ZIP_OPSYS_UNIX && (attributes >> 16 & 0170000) == 0120000;
    }

    std::unique_ptr<zip_t, decltype(&zip_discard)> m_zip;
};

/// Counts what comes out of an archive, whatever the archive says of itself. Several threads may take from it.
class Allowance {
public:
    explicit Allowance(qint64 total) : m_total(quint64(total)) {}

    /// Hands out the content of an entry piece by piece.
    void read(const Archive& archive, const Entry& entry, const std::function<void(QByteArrayView)>& take) {
        // The claimed size allows an early refusal: with 60 of 100 bytes taken, an entry that
        // claims 50 is turned down before it is unpacked. The claim reserves nothing, as the count
        // goes up only with real pieces.
        check(m_taken + entry.size);
        archive.read(entry, [&](QByteArrayView piece) {
            // Counted before it is handed on, so a piece that crosses the limit reaches nobody.
            // The atomic sum keeps the total right when several threads add to it.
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

// Broken JSON and valid JSON that is no shop end in the same message.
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
        // Should several entries bear this name, the last one counts and they are not joined.
        // Without any, the text stays empty and parse() judges it.
        json.clear();
        allowance.read(archive, entry, [&](QByteArrayView piece) { json.append(piece); });
    }
    return parse(json);
}

/// From a text that may break off. The records are customers, devices, jobs and sales.
BackupBeginning readBeginning(std::string_view json) {
    // Filled while reading, so what was found before the text breaks off is kept: a text cut
    // inside the second customer still gives the id of the first.
    BackupBeginning found;
    try {
        JsonStream in(json);
        in.expect('{');
        do {
            const QString key = models::text(&in.value());
            in.expect(':');
            const bool isAsked = QStringList{"customers", "devices", "jobs", "sales"}.contains(key);
            if (!isAsked || !in.skip('[')) {
                const boost::json::value& value = in.value();
                if (key == "savedAt") found.savedAt = models::localTime(&value);
                // In a do-while loop this goes on to the condition, which takes the comma before
                // the next key.
                continue;
            }
            if (in.skip(']')) continue;
            do {
                const boost::json::value& record = in.value();
                if (record.is_object()) found.oldestRecords << models::text(record.get_object().if_contains("id"));
            } while (in.skip(','));
            in.expect(']');
        } while (in.skip(','));
    } catch (const JsonError&) {
    }
    return found;
}

/// Unpacks media on threads of its own, each with its own view of the archive.
class MediaUnpacking {
public:
    MediaUnpacking(const QString& path, const QString& folder, const QList<Entry>& entries, Allowance& allowance)
        : m_path(path), m_folder(folder), m_entries(entries), m_allowance(allowance) {
        // At least one thread, even if the number of cores is unknown, and at most four.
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
            // The other threads may fail as a result of the first error or at the same time;
            // finish() reports just the first.
            if (!m_error) m_error = std::current_exception();
            // No thread gets another entry after this, but files already begun are still finished.
            m_next = m_entries.size();
        }
    }
    void work() {
        const Archive archive(m_path);
        // Each increment gives an index to exactly one thread. The data entry is skipped, since
        // the calling thread unpacks it.
        for (qsizetype i = m_next++; i < m_entries.size(); i = m_next++)
            if (m_entries[i].name != kData) unpack(archive, m_entries[i]);
    }
    void unpack(const Archive& archive, const Entry& entry) {
        QFile file(QDir(m_folder).filePath(entry.name.sliced(kMedia.size())));
        // Without a buffer no write is left for the closing of the file, where a failure would go
        // unnoticed.
        if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered)) throw FileError(file.fileName(), file.errorString());
        m_allowance.read(archive, entry, [&](QByteArrayView piece) {
            writeAll(file, piece);
        });
    }

    const QString m_path, m_folder;
    const QList<Entry> m_entries;
    Allowance& m_allowance;
    std::atomic<qsizetype> m_next = 0;
    QMutex m_mutex;
    std::exception_ptr m_error;  ///< the first one
    // Has to stay the last member: it is destroyed first and waits for its threads, which still
    // use the members above.
    QThreadPool m_threads;
};

/// Windows moves no folder while one of its files is open: then they move one by one. Returns those that could not.
QStringList moveMedia(const QString& from, const QString& to) {
    std::error_code refused;
    // Renaming the whole folder is the quick way, and it also fails when `to` already has files in
    // it. A missing `from` ends below with an empty list, as if all had been moved.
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

// Returns the names of the media that could not be read and are therefore not in the backup.
QStringList writeBackup(const QString& path, const ShopData& data, const BackupWriting& how) {
    JsonWriter json(JsonWriter::Layout::Indented);
    writeShopData(json, data, how.secrets);
    const QByteArray text = json.take();

    QFileInfoList media = mediaFiles(how.mediaDir);
    if (how.namedMediaOnly) {
        const QStringList names = mediaIn(data);
        const QSet<QString> named(names.begin(), names.end());
        media.removeIf([&](const QFileInfo& file) { return !named.contains(file.fileName()); });
    }
    QStringList missing;
    // Each new attempt has at least one file less, so the loop ends. With one bad photo among
    // three, the second attempt writes the other two and returns the name of the bad one. If all
    // files turn out to be readable, the cause lies elsewhere and the error goes to the caller.
    for (;;) {
        try {
            writeArchive(path, text, media, how);
            return missing;
        } catch (const ZipSourceError&) {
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

// Tries "stem.zip", then "stem-2.zip", "stem-3.zip" and so on. Creating the file with NewOnly
// claims the name, and the move then replaces that empty file.
QString moveToFreeName(const QString& from, const QString& stem) {
    for (int i = 1;; ++i) {
        const QString path = i == 1 ? stem + ".zip" : QString("%1-%2.zip").arg(stem).arg(i);
        QFile claim(path);  // QFile::rename writes over a file that another run puts there in this moment
        if (claim.open(QIODevice::WriteOnly | QIODevice::NewOnly)) {
            claim.close();
            try {
                replaceFile(from, path);
            } catch (...) {
                claim.remove();  // empty, it would look like a backup
                throw;
            }
            return path;
        }
        // The name is not taken, so creating it failed for another reason, such as a missing
        // folder. Further numbers would fail as well, without end.
        if (!claim.exists()) throw FileError(path, claim.errorString());
    }
}

bool isPlainDataFile(const QString& path) { return path.endsWith(".json", Qt::CaseInsensitive); }

// `mediaDir` must be a folder used for nothing else, because any failure while unpacking an
// archive deletes it with all its content. A plain data file has no media and leaves the folder
// alone.
ShopData unpackBackup(const QString& path, const QString& mediaDir, qint64 plenty) {
    if (isPlainDataFile(path)) return readPlainData(path);
    if (!QDir().mkpath(mediaDir)) throw FileError(mediaDir, qt_error_string());
    try {
        const Archive archive(path);
        const QList<Entry> entries = archive.entries();
        Allowance allowance(mostUnpacked(QFileInfo(path).size(), plenty));
        // Declared after the allowance and inside the try block: if the data turns out to be
        // unusable, the threads have ended before the allowance goes and before the folder is
        // removed.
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

// Reads at most 16 pieces of 256 KiB, so 4 MiB, however large the data is. Unusable content gives
// an empty result, but a file that cannot be opened still throws a FileError.
BackupBeginning beginningOf(const QString& backup) {
    constexpr int kBeginning = 16;  // pieces; a shop's customers come first, the oldest before the others
    try {
        const Archive archive(backup);
        QByteArray beginning;
        if (const auto data = archive.find(kData))
            archive.read(
                *data, [&](QByteArrayView piece) { beginning.append(piece); }, kBeginning);
        return readBeginning(withoutHalfSurrogates(std::string_view(beginning)));
    } catch (const UnusableBackup&) {
        return {};
    }
}

static QByteArray mainIdentityIn(const Archive& archive) {
    const auto entry = archive.find(kIdentity);
    // An identity that claims too much counts as none. One that unpacks to more than it claims is
    // stopped by the allowance, with an exception.
    if (!entry || entry->size > kMostIdentity) return {};
    QByteArray identity;
    Allowance allowance(kMostIdentity);
    allowance.read(archive, *entry, [&](QByteArrayView piece) { identity.append(piece); });
    return identity;
}

// Reads the complete data, not just its beginning. All facts stay empty if any part of this fails,
// the identity included.
BackupFacts factsOfBackup(const QString& path) {
    try {
        const ShopData data = readBackupData(path);
        // A plain one is taken from a data folder, and says nothing of a second PC at work.
        if (isPlainDataFile(path)) return {.savedAt = data.savedAt};
        return {data.savedAt, data.pcId, data.pcName, mainIdentityIn(Archive(path))};
    } catch (const std::exception&) {
        return {};
    }
}

void exchangeMedia(const QString& media, const QString& next, const QString& aside) {
    moveMedia(media, aside);  // what is open may stay: nothing names it any more
    const QStringList missing = moveMedia(next, media);
    if (missing.isEmpty()) return;
    // The new files have to leave first, so that the old ones find their folder free again.
    moveMedia(media, next);
    moveMedia(aside, media);
    throw FileError(missing.first(), "It could not be moved");
}

// Both folders lie beside the media folder, so that a rename is enough to move them. The endings
// must agree with the patterns in recoverMedia().
QString stagingFolder(const QString& media) { return media + ".restore-" + momentNow(); }
QString asideFolder(const QString& media) { return media + ".replaced-" + momentNow(); }

// Not to be called while a restore is under way, since it deletes every staging folder, whatever
// is in it.
void recoverMedia(const QString& media) {
    const QDir folder = QFileInfo(media).dir();
    const QString name = QFileInfo(media).fileName();
    // The data on the disk may be that from before the restore or after it; media names are never used twice.
    for (const QFileInfo& aside : folder.entryInfoList({name + ".replaced-*"}, QDir::Dirs)) {
        try {
            // The folder goes only when no file had to stay in it; files that the media folder
            // already has go with it. An error leaves this one in place, and the loop goes on with
            // the next.
            if (moveMedia(aside.filePath(), media).isEmpty()) QDir(aside.filePath()).removeRecursively();
        } catch (const FileError& error) {
            qWarning("store: media stay aside: %s", error.what());
        }
    }
    for (const QFileInfo& staging : folder.entryInfoList({name + ".restore-*"}, QDir::Dirs))
        QDir(staging.filePath()).removeRecursively();
}

namespace {

/// A secret that opens an account is good for as long as that is the same.
struct AccountSecret {
    QString AppSettings::*secret;
    std::array<QString AppSettings::*, 2> account;
};
// A new secret of this kind needs a row here, or it is carried over even when its account has
// changed.
constexpr AccountSecret kAccountSecrets[] = {
    {&AppSettings::smtpPassword, {&AppSettings::smtpHost, &AppSettings::smtpUser}},
    {&AppSettings::smsKey, {&AppSettings::smsProvider, &AppSettings::smsAccount}},
};

}  // namespace

// Carries the secrets that this PC knows into restored data, where they still fit.
void keepSecrets(ShopData& restored, const ShopData& known) {
    AppSettings settings = known.settings;
    for (const auto& [secret, account] : kAccountSecrets) {
        const auto isSame = [&](QString AppSettings::*field) { return restored.settings.*field == settings.*field; };
        // Both account fields have to agree: the same mail host with another user already drops
        // the password. This changes the copy, not `known`.
        if (!std::ranges::all_of(account, isSame)) (settings.*secret).clear();
    }
    restored.settings.fillFields(FieldRule::Secret, settings);
    // Staff who are missing from the restored data are not added.
    for (const auto& [name, profile] : settings.staff)
        if (restored.settings.staff.contains(name)) restored.settings.staff[name].fillFields(FieldRule::Secret, profile);
    for (const Job& job : known.jobs) {
        if (!job.hasUnlockSecret()) continue;
        const Job* stored = restored.jobs.find(job.id);
        // A job takes its secret over only if it is in the restored data, still open there,
        // without a secret of its own and with the same kind of lock.
        if (!stored || !isOpen(stored->status) || stored->hasUnlockSecret() || stored->unlockKind != job.unlockKind) continue;
        restored.jobs.edit(job.id)->fillFields(FieldRule::Secret, job);
    }
}
