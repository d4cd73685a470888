#include "reports/print_pages.h"

#include <QCoroTimer>
#include <QElapsedTimer>
#include <QPageLayout>
#include <QPageSize>
#include <QPrinter>

#include "models/format.h"
#include "models/settings.h"
#include "reports/papers.h"

using page::Paper;

/// Where no printer has A4, each would wait for it. A page gets a little smaller there.
static bool printsOnLetter() { return QStringList{"US", "CA", "MX"}.contains(Fmt::settings().countryCode); }

/// These labels are longer than their printer is wide, and it knows them upright.
static bool liesLengthwise(const Paper& paper) { return paper == labelPaper(LabelSize::dymo89x36); }

void preparePrinter(QPrinter& printer, const Paper& paper) {
    const bool isTurned = liesLengthwise(paper);
    const QSizeF size = isTurned ? paper.size.transposed() : paper.size;
    // Windows takes no size with margins narrower than the printer can print.
    const double wide = std::min(size.width(), size.height()) / 4;
    const QMarginsF margins(wide, wide, wide, wide);
    printer.setPageLayout({paper.flow == Paper::Pages && printsOnLetter()
                               ? QPageSize(QPageSize::Letter)
                               : QPageSize(size, QPageSize::Point, {}, QPageSize::FuzzyMatch),
                           isTurned ? QPageLayout::Landscape : QPageLayout::Portrait, margins, QPageLayout::Point});
    // The documents bring margins of their own. Windows would add the printer's, also to a full page.
    printer.setFullPage(true);
    printer.setPageMargins({});
}

void Sheet::paint(QPainter& painter, const page::Document& pages) const {
    painter.save();
    painter.translate(at);
    painter.scale(scale, scale);
    pages.paint(page, painter);
    painter.restore();
}

QList<Sheet> sheetsOf(const FinishedDocument& document, QSizeF paper) {
    QList<Sheet> sheets;
    for (int page = 0; page < document.pages.pageCount(); ++page) {
        const QSizeF own = document.pages.pageSize(page);
        const double widthFits = paper.width() / own.width(), heightFits = paper.height() / own.height();
        const bool isRoll = document.paper.flow == Paper::Endless;
        const double scale = std::min({1.0, widthFits, isRoll ? 1.0 : heightFits});
        const double left = (paper.width() - own.width() * scale) / 2;
        // A rounded page size is no reason for one more sheet.
        for (double done = 0; done < own.height() * scale - 2; done += paper.height())
            sheets.append({page, {left, -done}, scale});
    }
    return sheets;
}

QSizeF paperOf(const QPrinter& printer) { return printer.pageLayout().fullRect(QPageLayout::Point).size(); }

QCoro::Task<bool> printPages(QPrinter& printer, FinishedDocument document) {
    constexpr int sliceMs = 40;
    QPainter painter;
    if (!painter.begin(&printer)) co_return false;
    painter.scale(printer.resolution() / 72.0, printer.resolution() / 72.0);

    QElapsedTimer slice;
    slice.start();
    const QList<Sheet> sheets = sheetsOf(document, paperOf(printer));
    for (int i = 0; i < sheets.size(); ++i) {
        if (i > 0 && !printer.newPage()) co_return false;
        sheets[i].paint(painter, document.pages);
        if (slice.elapsed() < sliceMs) continue;
        co_await QCoro::sleepFor(std::chrono::milliseconds(0));
        slice.restart();
    }
    co_return painter.end();
}
