#include "ui/shared/files.h"

#include <QBuffer>
#include <QFileDialog>
#include <QFileInfo>
#include <QImageReader>

#include "reports/report_service.h"
#include "ui/shared/common.h"
#include "util/files.h"
#include "util/worker.h"

namespace ui {

// ---- the system's dialogs ------------------------------------------------------------------

namespace {

class SystemDialogs : public FileDialogs {
public:
    Task<QStringList> open(Caller from, FileGroup group, bool several, QString folder) override {
        if (folder.isEmpty()) folder = m_lastFolders.value(group.extensions, QDir::homePath());
        auto* dialog = new QFileDialog(from.window(), group.label, folder);
        dialog->setFileMode(several ? QFileDialog::ExistingFiles : QFileDialog::ExistingFile);
        dialog->setNameFilter(QStringLiteral("%1 (*.%2)").arg(group.label, group.extensions.join(" *.")));
        const QStringList paths = co_await answerOf(dialog, ::tr("Open"));
        if (!paths.isEmpty()) m_lastFolders[group.extensions] = QFileInfo(paths.first()).path();
        co_return paths;
    }

    Task<QString> save(Caller from, FileGroup group, QString path) override {
        const QString folder = m_lastFolders.value(QStringList{group.label}, QFileInfo(path).path());
        auto* dialog = new QFileDialog(from.window(), ::tr("Save"), folder);
        dialog->setAcceptMode(QFileDialog::AcceptSave);
        dialog->setDefaultSuffix(group.extensions.first());
        dialog->setNameFilter(QStringLiteral("%1 (*.%2)").arg(group.label, group.extensions.first()));
        dialog->selectFile(QFileInfo(path).fileName());
        const QString chosen = (co_await answerOf(dialog, ::tr("Save"))).value(0);
        if (!chosen.isEmpty()) m_lastFolders[QStringList{group.label}] = QFileInfo(chosen).path();
        co_return chosen;
    }

    Task<QString> chooseFolder(Caller from) override {
        // Where spreadsheets go. The disk for second copies lies elsewhere anyway.
        auto* dialog = new QFileDialog(from.window(), ::tr("Choose folder"), ReportService::exportsDir());
        dialog->setFileMode(QFileDialog::Directory);
        dialog->setOption(QFileDialog::ShowDirsOnly);
        co_return (co_await answerOf(dialog, ::tr("Choose folder"))).value(0);
    }

private:
    static Task<QStringList> answerOf(QFileDialog* dialog, QString acceptLabel) {
        dialog->setAttribute(Qt::WA_DeleteOnClose);
        QWidget* window = dialog->parentWidget();
        if (!Navigator::of(window).mayOpen(window)) {  // the system's own dialog could not be held back later
            delete dialog;
            co_return QStringList();
        }
        dialog->setLabelText(QFileDialog::Accept, acceptLabel);
        dialog->setLabelText(QFileDialog::Reject, ::tr("Cancel"));
        Answer chosen;
        QObject::connect(dialog, &QFileDialog::filesSelected, [chosen](const QStringList& paths) mutable { chosen.give(paths); });
        QObject::connect(dialog, &QObject::destroyed, [chosen]() mutable { chosen.give(QStringList()); });
        dialog->open();
        co_return std::any_cast<QStringList>(co_await chosen);
    }

    QHash<QStringList, QString> m_lastFolders;  // what is chosen next usually lies beside it
};

FileDialogs* replacement = nullptr;

}  // namespace

FileDialogs& FileDialogs::current() {
    static SystemDialogs system;
    return replacement ? *replacement : system;
}
void FileDialogs::replace(FileDialogs* dialogs) { replacement = dialogs; }

// ---- files ---------------------------------------------------------------------------------

Task<QByteArray> readWhole(QString path) {
    return onWorker([path] {
        QFile file(path);
        if (!file.open(QIODevice::ReadOnly)) throw FileError(path, file.errorString());
        const QByteArray bytes = file.readAll();
        if (file.error() != QFile::NoError) throw FileError(path, file.errorString());
        return bytes;
    });
}

FileGroup spreadsheetFiles() { return {::tr("Spreadsheet (CSV or Excel)"), {"csv", "tsv", "txt", "xlsx", "xlsm", "xls"}}; }
FileGroup backupFiles() { return {::tr("Tinkerloft backup"), {"zip", "json"}}; }

Task<std::optional<PickedFile>> pickFile(Caller from, FileGroup group, QString initialDirectory) {
    const QStringList paths = co_await FileDialogs::current().open(from, group, false, initialDirectory);
    if (paths.isEmpty()) co_return std::nullopt;
    co_return PickedFile{QFileInfo(paths.first()).fileName(), co_await readWhole(paths.first())};
}

Task<> deliverFiles(QStringList paths) {
    if (!paths.isEmpty()) co_await ReportService::reveal(paths.first());
}

// ---- photos --------------------------------------------------------------------------------

/// Neither screen nor paper shows others, such as an iPhone's HEIC.
static bool canBeShown(QByteArray photo) {
    QBuffer source(&photo);
    return QImageReader(&source).canRead();
}

Task<QList<PickedPhoto>> pickPhotos(Caller from) {
    const FileGroup pictures{::tr("Photos"), {"jpg", "jpeg", "png", "heic"}};
    QList<PickedPhoto> photos;
    for (const QString& path : co_await FileDialogs::current().open(from, pictures, true, {})) {
        const QString ending = QFileInfo(path).suffix().toLower();
        photos << PickedPhoto{co_await readWhole(path), ending == "png" || ending == "heic" ? ending : QStringLiteral("jpg")};
    }
    // It is kept all the same. Another can be taken while the device is still there.
    if (!std::ranges::all_of(photos, canBeShown, &PickedPhoto::bytes))
        snack(from, ::tr("This image could not be read. Use a PNG or JPG file."));
    co_return photos;
}

QString photoErrorMessage(const std::exception_ptr& error) {
    try {
        std::rethrow_exception(error);
    } catch (const FileError& refused) {
        if (refused.isDenied())
            return ::tr("Tinkerloft may not use the camera or photos. Allow it in the system settings, then try again.");
    } catch (...) {
    }
    return ::tr("Could not add photo: {error}", {{"error", friendlyError(error)}});
}

}  // namespace ui
