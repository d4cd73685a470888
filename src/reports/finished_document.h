#pragma once
#include "reports/page/document.h"
#include "util/files.h"

/// A document that is ready to leave the program (see ReportService).
struct FinishedDocument {
    page::Document pages;
    QString fileName;
    page::Paper paper;  ///< to ask the printer for
    QString told = {};  ///< what the preview says beside it, since it lies over the page: such as the change to give

    QByteArray pdf() const { return pages.toPdf(); }
};

/// "Day-report_2026-03-05.pdf", with the kind of document as the shop calls it.
inline QString documentFileName(QString kind, const QString& number = {}) {
    return safeFileName(QStringList{kind.replace(' ', '-'), number}.join(number.isEmpty() || kind.isEmpty() ? "" : "_") + ".pdf");
}
