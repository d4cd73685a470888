#include <QFileInfo>

#include "models/format.h"
#include "store/folders.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/files.h"
#include "ui/shared/shop.h"
#include "ui/shared/staff_lock.h"

namespace ui {
namespace {

QString fileName(DateTime now) {
    return QString("tinkerloft-backup-%1-%2-%3_%4%5.zip")
        .arg(now.year())
        .arg(two(now.month()), two(now.day()), two(now.hour()), two(now.minute()));
}

/// Photos that could not be read don't keep the rest from being backed up, but the user must hear of them.
Message saved(const QString& path) {
    const QString where = QDir::toNativeSeparators(path);
    const QStringList& missing = store().missingInBackup();
    if (missing.isEmpty()) return {.text = ::tr("Backup saved: {path}", {{"path", where}}), .stays = true};
    return {.text = ::tr("Backup saved without {files}, which could not be read: {path}",
                         {{"files", missing.join(", ")}, {"path", where}}),
            .stays = true};
}

}  // namespace

Task<> backupNow(Caller from) {
    if (!allowed(from, Permission::reports)) co_return;
    QString path, error;
    try {
        path =
            co_await FileDialogs::current().save(from, backupFiles(), QDir(backupsFolder()).filePath(fileName(DateTime::now())));
        if (path.isEmpty() || !from.window()) co_return;
        co_await store().flush();
        if (!from.window()) co_return;  // the program ends
        co_await store().exportBackup(path);
    } catch (...) {
        error = friendlyError(std::current_exception());
    }
    if (!error.isEmpty()) co_return snack(from, ::tr("Backup failed: {error}", {{"error", error}}));
    snack(from, saved(path));
    co_await deliverFiles({path});
}

}  // namespace ui
