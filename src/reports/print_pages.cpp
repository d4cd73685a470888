#include "reports/print_pages.h"

#include <QPageLayout>
#include <QPageSize>
#include <QPrinter>

using page::Paper;

void preparePrinter(QPrinter& printer, const Paper& paper) {
    const QPageSize size(paper.size, QPageSize::Point, {}, QPageSize::FuzzyMatch);
    printer.setPageLayout({size, QPageLayout::Portrait, paper.margins, QPageLayout::Point});
    // The documents bring margins of their own.
    printer.setFullPage(true);
}

void printPages(QPrinter& printer, const page::Document& document, Paper::Flow flow) {
    const QSizeF sheet = printer.pageLayout().fullRect(QPageLayout::Point).size();
    QPainter painter(&printer);
    painter.scale(printer.resolution() / 72.0, printer.resolution() / 72.0);

    bool first = true;
    for (int page = 0; page < document.pageCount(); ++page) {
        const QSizeF own = document.pageSize(page);
        const QSizeF room(sheet.width(), flow == Paper::Endless ? own.height() : sheet.height());
        const double scale = std::min({1.0, room.width() / own.width(), room.height() / own.height()});
        // A rounded page size is no reason for one more sheet.
        for (double done = 0; done < own.height() * scale - 2; done += sheet.height()) {
            if (!first) printer.newPage();
            first = false;
            painter.save();
            painter.translate((sheet.width() - own.width() * scale) / 2, -done);
            painter.scale(scale, scale);
            document.paint(page, painter);
            painter.restore();
        }
    }
}
