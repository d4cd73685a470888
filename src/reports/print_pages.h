#pragma once
#include <QCoroTask>

#include "reports/finished_document.h"

class QPrinter;

void preparePrinter(QPrinter& printer, const page::Paper& paper);

/// A sheet of the printer's paper, and which part of a document lies on it.
struct Sheet {
    int page;
    QPointF at;  ///< the page's corner
    double scale;

    /// One unit of the painter is one point of the sheet.
    void paint(QPainter& painter, const page::Document& pages) const;
};

/// A document at its own size, or smaller where the paper is smaller. What is made for a roll
/// keeps its size and goes on over as many sheets as it needs.
QList<Sheet> sheetsOf(const FinishedDocument& document, QSizeF paper);
QSizeF paperOf(const QPrinter& printer);  ///< in points

/// Prints in slices, so that the program goes on meanwhile. False when the printer takes nothing.
QCoro::Task<bool> printPages(QPrinter& printer, FinishedDocument document);
