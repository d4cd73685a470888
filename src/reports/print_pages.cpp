#include "reports/print_pages.h"

#include <QPageLayout>
#include <QPageSize>
#include <QPaintEngine>
#include <QPdfDocument>
#include <QPrinter>

using page::Paper;

namespace {

constexpr double kPrintDpi = 300;

/// The preview keeps the pictures of all pages at once, so large ones are coarser there; a
/// printer takes one after the other.
double resolutionFor(const QPrinter& printer, QSizeF page) {
    if (printer.paintEngine()->type() != QPaintEngine::Picture) return kPrintDpi;
    constexpr double previewWidth = 1200;
    return std::min(kPrintDpi, previewWidth * 72 / page.width());
}

}  // namespace

void preparePrinter(QPrinter& printer, const Paper& paper) {
    const QPageSize size(paper.size, QPageSize::Point, {}, QPageSize::FuzzyMatch);
    printer.setPageLayout({size, QPageLayout::Portrait, paper.margins, QPageLayout::Point});
    // The documents bring margins of their own.
    printer.setFullPage(true);
}

void printPages(QPrinter& printer, QPdfDocument& pdf, Paper::Flow flow) {
    const QSizeF sheet = printer.pageLayout().fullRect(QPageLayout::Point).size();
    QPainter painter(&printer);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.scale(printer.resolution() / 72.0, printer.resolution() / 72.0);

    bool first = true;
    for (int page = 0; page < pdf.pageCount(); ++page) {
        const QSizeF own = pdf.pagePointSize(page);
        const QSizeF room(sheet.width(), flow == Paper::Endless ? own.height() : sheet.height());
        const QSizeF size = own.boundedTo(room) == own ? own : own.scaled(room, Qt::KeepAspectRatio);
        const double dpi = resolutionFor(printer, own) * size.width() / own.width();
        const QImage picture = pdf.render(page, (own * dpi / 72).toSize());
        // A rounded page size is no reason for one more sheet.
        for (double done = 0; done < size.height() - 2; done += sheet.height()) {
            if (!first) printer.newPage();
            first = false;
            painter.drawImage(QRectF({(sheet.width() - size.width()) / 2, -done}, size), picture);
        }
    }
}
