#pragma once
#include "reports/page/document.h"

/// A document that is ready to leave the program (see ReportService).
struct FinishedDocument {
    page::Document pages;
    QString fileName;
    page::Paper paper;  ///< to ask the printer for

    QByteArray pdf() const { return pages.toPdf(); }
};
