#pragma once
#include <QCoroTask>
#include <QUrl>

#include "reports/finished_document.h"

class AppStore;

/// The way in which documents leave the program.
namespace ReportService {

// Folders under the user's documents, made when they are asked for.
QString reportsDir();
QString exportsDir();

/// Saves into the reports folder, over an older file of that name. Returns the path; throws FileError.
QCoro::Task<QString> saveBytes(QByteArray bytes, QString fileName);
/// Opens the print preview; false when nothing was printed from it.
QCoro::Task<bool> preview(AppStore& store, FinishedDocument document);
/// Gives the document to the mail program. Where there is none that takes a file, the user
/// finds it in the file manager, and the answer is false. `message` is a mailto link: to whom it goes, and with what text.
QCoro::Task<bool> share(AppStore& store, FinishedDocument document, QUrl message = {});
/// Shows a file in the file manager, if that can be done.
QCoro::Task<> reveal(QString path);

/// Notes for the getting-started list that a document of the real shop was printed or shared.
void markPrinted(AppStore& store);

}  // namespace ReportService
