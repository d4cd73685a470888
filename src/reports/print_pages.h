#pragma once
#include <QCoroTask>

#include "reports/finished_document.h"

class QPrinter;

/// Asks the printer for this paper. It has to be asked again once the user chose another printer.
void preparePrinter(QPrinter& printer, const page::Paper& paper);
QSizeF paperOf(const QPrinter& printer);  ///< in points

/// A document on a printer's paper, at its own size, or smaller where the paper is smaller. What is made for a roll
/// keeps its size and goes on over as many sheets as it needs.
class Sheets {
public:
    Sheets(const FinishedDocument& document, QSizeF paper);

    int count() const { return m_pages.pageCount(); }
    QSizeF paper() const { return m_paper; }
    /// One unit of the painter is one point of the sheet.
    void paint(int sheet, QPainter& painter) const;
    /// As printers of labels and receipts have it, which know no grey: in their own dots, black or white but for pictures.
    QImage inDots(int sheet, int resolution) const;

private:
    double scaleOf(int sheet) const;

    QSizeF m_paper;
    bool m_isRoll;
    page::Document m_pages;
};

/// Whether the printer itself asks for a file's name when it gets something, as "Microsoft Print to PDF" does.
bool asksForFileName(const QPrinter& printer);

/// Prints in slices, so that the program goes on meanwhile. False when the printer takes nothing.
QCoro::Task<bool> printPages(QPrinter& printer, FinishedDocument document);
