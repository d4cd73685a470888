#include "reports/report_service.h"

#include <QDir>

#include "reports/document_outlet.h"
#include "store/app_store.h"
#include "store/folders.h"
#include "util/files.h"
#include "util/worker.h"

QString ReportService::reportsDir() { return programFolder("Reports"); }
QString ReportService::exportsDir() { return programFolder("Exports"); }

QCoro::Task<QString> ReportService::saveBytes(QByteArray bytes, QString fileName) {
    const QString path = QDir(reportsDir()).filePath(safeFileName(fileName));
    co_await onWorker([path, bytes] { writeFile(path, bytes); });
    co_return path;
}

QCoro::Task<bool> ReportService::preview(AppStore& store, FinishedDocument document) {
    const bool printed = co_await DocumentOutlet::current().print(std::move(document));
    if (printed) markPrinted(store);
    co_return printed;
}

QCoro::Task<bool> ReportService::share(AppStore& store, FinishedDocument document, QUrl message) {
    const QString path = co_await saveBytes(document.pdf(), document.fileName);
    if (store.locked()) co_return false;  // whoever wanted to see it has left
    const bool shared = co_await DocumentOutlet::current().share(path, message);
    if (shared)
        markPrinted(store);
    else
        co_await reveal(path);
    co_return shared;
}

QCoro::Task<> ReportService::reveal(QString path) {
    try {
        co_await DocumentOutlet::current().reveal(path);
    } catch (const std::exception& unshown) {
        qWarning("Not shown in the file manager: %s", unshown.what());  // the file is saved all the same
    }
}

void ReportService::markPrinted(AppStore& store) {
    if (store.settings().printedOnce || store.memberClient()) return;
    const bool real = !store.hasDemoData() || store.hasOwn(store.jobs()) || store.hasOwn(store.sales());
    if (real) store.saveQuietly([](AppSettings& changed) { changed.printedOnce = true; });
}
