#include <QFileInfo>

#include "reports/report_service.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/files.h"
#include "ui/shared/shop.h"

namespace ui {
namespace {

/// Photos that could not be read don't keep the rest from being backed up, but the user must hear of them.
Message saved(const QString& path) {
    const QString where = QDir::toNativeSeparators(path);
    const QStringList& missing = store().missingInBackup();
    if (missing.isEmpty()) return {.text = ::tr("Backup saved: {path}", {{"path", where}})};
    return {.text = ::tr("Backup saved without {files}, which could not be read: {path}",
                         {{"files", missing.join(", ")}, {"path", where}}),
            .stays = true};
}

}  // namespace

Task<> backupNow(QWidget* from) {
    const Caller page(from);
    QString path, error;
    try {
        const QString name = "tinkerloft-backup-" + QDateTime::currentDateTime().toString("yyyy-MM-dd_HHmm") + ".zip";
        path = QDir(ReportService::backupsDir()).filePath(name);
        co_await store().flush();
        co_await store().exportBackup(path);
    } catch (...) {
        error = friendlyError(std::current_exception());
    }
    if (!page) co_return;
    if (!error.isEmpty()) co_return snack(page, ::tr("Backup failed: {error}", {{"error", error}}));
    snack(page, saved(path));
    try {
        co_await deliverFiles({path});
    } catch (const std::exception& unshown) {
        qWarning("backup: not shown in the file manager: %s", unshown.what());  // it is saved all the same
    }
}

}  // namespace ui
