#pragma once
#include "ui/kit/kit.h"

/// How files come from the user, and go back to them.
namespace ui {

/// Which files a dialog offers.
struct FileGroup {
    QString label;
    QStringList extensions;  ///< without dots
};
FileGroup spreadsheetFiles();
FileGroup backupFiles();

/// Read by a worker. Throws FileError.
Task<QByteArray> readWhole(QString path);

struct PickedFile {
    QString name;  ///< without its folder
    QByteArray bytes;
};
/// None when the user cancels. Throws FileError.
Task<std::optional<PickedFile>> pickFile(Caller from, FileGroup group, QString initialDirectory = {});

struct PickedPhoto {
    QByteArray bytes;
    QString extension;  ///< png, heic or jpg
};
/// Any number of picture files; empty when the user cancels. Throws what photoErrorMessage explains.
Task<QList<PickedPhoto>> pickPhotos(Caller from);
QString photoErrorMessage(const std::exception_ptr& error);

/// Shows files that were just written in the file manager: the first is selected.
Task<> deliverFiles(QStringList paths);

/// The system's dialogs behind these; tests put their own in place.
class FileDialogs {
public:
    virtual ~FileDialogs() = default;
    /// The chosen paths; none when the user cancels.
    virtual Task<QStringList> open(Caller from, FileGroup group, bool several, QString folder) = 0;
    /// Where a new file shall go, which is offered at this path; empty when the user cancels.
    virtual Task<QString> save(Caller from, FileGroup group, QString path) = 0;
    /// The chosen folder; empty when the user cancels.
    virtual Task<QString> chooseFolder(Caller from) = 0;

    static FileDialogs& current();
    static void replace(FileDialogs* dialogs);  ///< nullptr brings the system's back
};

}  // namespace ui
