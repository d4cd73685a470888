#pragma once
#include "models/device.h"
#include "models/manual.h"
#include "ui/pages.h"
#include "ui/shared/files.h"

struct Board;  // boardview/board.h

// What the screens for boards, schematics and manuals share.
namespace ui {

/// For which device, and on which job, something is opened; both may be empty.
struct OpenedFor {
    QString deviceId, jobId;
};

/// A document as it was read from the shop's library or from a file of the user's.
struct OpenedFile {
    QString title;  ///< as people know it
    QString name;   ///< the file's own, with its ending
    QByteArray bytes;
    QString manualId = {};  ///< the library's entry; empty for a file of the user's
};

Task<> pickAndOpenFile(Caller from, OpenedFor whom);
Task<> openManual(Caller from, QString manualId, OpenedFor whom);
Task<> openBoard(Caller from, OpenedFile file, OpenedFor whom);
Task<> openSchematic(Caller from, OpenedFile file, OpenedFor whom);

/// The stored file; none, and the user is told, when it is missing.
Task<std::optional<OpenedFile>> readManual(Caller from, QString manualId);
/// Keeps a file that was opened for a device in the library, for all devices of its model. Nothing where it is kept already.
View keepButton(const OpenedFile& file, const QString& deviceId);
/// Those of its very model come first, and of these the ones in which its circuits are drawn.
QList<const ManualEntry*> pdfManualsFor(const Device* device);
bool isPdf(const QString& fileName);
/// One that asks for a password is readable, too.
bool isReadablePdf(const QByteArray& bytes);

/// A PDF with the page that is open, and the place on it.
struct OpenedPdf;
std::shared_ptr<OpenedPdf> openPdf(const QByteArray& bytes);
/// Pages, zoom, search and copying. It fills its place; empty where the system shows PDFs in a program of its own. What is
/// selected on the board beside it is looked for, and once more when it was asked for again.
View schematicView(const std::shared_ptr<OpenedPdf>& pdf, const Board& board, const QString& selected = {}, int asked = 0);
bool canShowPdf();

}  // namespace ui
