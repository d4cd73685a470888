#include "link/leaving.h"

#include <QDir>

#include "link/shop_records.h"
#include "store/backup_archive.h"
#include "store/folders.h"
#include "util/files.h"
#include "util/worker.h"

namespace {

/// The records of a copy that are nowhere else; the log tells of nothing that is gone.
QSet<RecordKey> lackingIn(const ShopData& shop, const ShopData& copy) {
    QSet<RecordKey> lacking;
    ShopData::eachPair(shop, copy, [&]<class T>(const char* name, const Records<T>& known, const Records<T>& list) {
        if constexpr (requires(const T& record) { record.id; })
            for (const T& record : list)
                if (!known.contains(record.id)) lacking << RecordKey{name, record.id};
    });
    return lacking;
}

void thinOut(const QString& path, const ShopData& shop) {
    const ShopData copy = readBackupData(path);
    if (!sharesRecords(copy, shop)) return;
    if (const QSet<RecordKey> lacking = lackingIn(shop, copy); !lacking.isEmpty()) {
        const QString media = stagingFolder(path);
        const auto over = qScopeGuard([&] { QDir(media).removeRecursively(); });
        const std::atomic_bool stop = false;
        writeBackup(isPlainDataFile(path) ? path + ".zip" : path, partOf(unpackBackup(path, media), lacking),
                    {.mediaDir = media, .namedMediaOnly = true, .stop = stop});
        if (!isPlainDataFile(path)) return;
    }
    if (!QFile::remove(path)) throw FileError(path, "It could not be deleted");
}

void thinOutIn(const QDir& folder, const ShopData& shop) {
    for (const QFileInfo& file : folder.entryInfoList({"tinkerloft-*.zip", "*.unreadable-*.json"}, QDir::Files)) {
        try {
            thinOut(file.filePath(), shop);
        } catch (const std::exception& error) {
            const bool isDamagedData = file.suffix() == "json";  // nobody can restore it, but look into it
            if (!isDamagedData || !QFile::remove(file.filePath()))
                qWarning("shop link: %s stays: %s", qUtf8Printable(file.filePath()), error.what());
        }
    }
}

}  // namespace

QCoro::Task<> thinOutCopies(ShopData shop, QString dataFolder) {
    co_await onWorker([&shop, dataFolder] {  // only the UI thread lets go of the shop's records
        thinOutIn(dataFolder, shop);
        try {
            thinOutIn(backupsFolder(), shop);
        } catch (const FileError& error) {
            qWarning("shop link: there are no backups: %s", error.what());
        }
    });
}
