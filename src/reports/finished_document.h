#pragma once
#include "reports/page/document.h"

/// A document that is ready to leave the program (see ReportService).
struct FinishedDocument {
    QByteArray pdf;
    QString fileName;
    page::Paper paper;  ///< to ask the printer for
};
