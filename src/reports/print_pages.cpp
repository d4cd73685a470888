#include "reports/print_pages.h"

#include <QCoroTimer>
#include <QElapsedTimer>
#include <QLibrary>
#include <QPageLayout>
#include <QPageRanges>
#include <QPageSize>
#include <QPrintEngine>
#include <QPrinter>
#include <QPrinterInfo>
#include <algorithm>
#include <optional>
#include <span>

#include "models/format.h"
#include "models/settings.h"
#include "reports/papers.h"

#ifdef Q_OS_WIN
#include <windows.h>
#include <winspool.h>
#endif

using page::Paper;

namespace {

/// Where no printer has A4, each would wait for it. A page gets a little smaller there.
bool printsOnLetter() { return QStringList{"US", "CA", "MX"}.contains(Fmt::settings().countryCode); }

/// These labels are longer than their printer is wide, and it usually knows them upright.
bool liesLengthwise(const Paper& paper) { return paper == labelPaper(LabelSize::dymo89x36); }

/// The printer's own paper of this size. Its driver measures in inches or tenths of a millimetre, and for a size that misses
/// one of its own by a point it takes its usual paper.
std::optional<QPageSize> ownPaper(const QPrinter& printer, QSizeF size) {
    constexpr double tolerance = 2.5;
    const auto distance = [size](const QPageSize& paper) {
        const QSizeF own = paper.size(QPageSize::Point);
        return std::max(std::abs(own.width() - size.width()), std::abs(own.height() - size.height()));
    };
    const QList<QPageSize> papers = QPrinterInfo(printer).supportedPageSizes();
    const auto nearest = std::ranges::min_element(papers, {}, distance);
    return nearest != papers.end() && distance(*nearest) <= tolerance ? std::optional(*nearest) : std::nullopt;
}

/// The pages that the user asked for; none: all. The print system of a Linux desktop picks some by itself.
QPageRanges chosenSheets(const QPrinter& printer) {
    constexpr auto desktopOptions = QPrintEngine::PrintEnginePropertyKey(0xfe00);  // Qt's own name for them is private
    const bool arePicked = printer.printEngine()->property(desktopOptions).toStringList().contains("page-ranges");
    return arePicked ? QPageRanges() : printer.pageRanges();
}

#ifdef Q_OS_WIN
bool isTaken(const QPrinter&) { return true; }  // else it had refused the first page
#else
/// Whether the print system took the job. Qt doesn't ask, but has its library loaded.
bool isTaken(const QPrinter& printer) {
    if (printer.outputFormat() != QPrinter::NativeFormat) return true;
    static const auto lastError = reinterpret_cast<int (*)()>(QLibrary::resolve("cups", 2, "cupsLastError"));
    constexpr int firstFailure = 0x0100;
    return !lastError || lastError() < firstFailure;
}
#endif

/// Printers of labels and receipts have at most this resolution, and round outlines to it.
bool needsDots(const QPrinter& printer, const Paper& paper) { return paper.flow != Paper::Pages && printer.resolution() <= 300; }

}  // namespace

void preparePrinter(QPrinter& printer, const Paper& paper) {
    const auto sizeOf = [&](bool turned) { return turned ? paper.size.transposed() : paper.size; };
    bool isTurned = liesLengthwise(paper);
    std::optional<QPageSize> own = ownPaper(printer, sizeOf(isTurned));
    if (!own && (own = ownPaper(printer, sizeOf(!isTurned)))) isTurned = !isTurned;
    if (paper.flow == Paper::Pages && printsOnLetter()) own = QPageSize(QPageSize::Letter);

    const QSizeF size = sizeOf(isTurned);
    // Windows takes no size with margins narrower than the printer can print.
    const double wide = std::min(size.width(), size.height()) / 4;
    printer.setPageLayout({own.value_or(QPageSize(size, QPageSize::Point, {}, QPageSize::FuzzyMatch)),
                           isTurned ? QPageLayout::Landscape : QPageLayout::Portrait, QMarginsF(wide, wide, wide, wide),
                           QPageLayout::Point});
    // The documents bring margins of their own. Windows would add the printer's, also to a full page.
    printer.setFullPage(true);
    printer.setPageMargins({});
#ifdef Q_OS_WIN
    // What a driver makes of a font that isn't installed nobody knows; outlines each can print.
    printer.setFontEmbeddingEnabled(false);
#endif
}

QSizeF paperOf(const QPrinter& printer) { return printer.pageLayout().fullRect(QPageLayout::Point).size(); }

Sheets::Sheets(const FinishedDocument& document, QSizeF paper)
    : m_paper(paper), m_isRoll(document.paper.flow == Paper::Endless), m_pages(document.pages) {
    if (m_isRoll && count() > 0) m_pages = m_pages.onSheets(paper.height() / scaleOf(0));
}

double Sheets::scaleOf(int sheet) const {
    const QSizeF own = m_pages.pageSize(sheet);
    return std::min({1.0, m_paper.width() / own.width(), m_isRoll ? 1.0 : m_paper.height() / own.height()});
}

void Sheets::paint(int sheet, QPainter& painter) const {
    const double scale = scaleOf(sheet);
    painter.save();
    painter.translate((m_paper.width() - m_pages.pageSize(sheet).width() * scale) / 2, 0);
    painter.scale(scale, scale);
    m_pages.paint(sheet, painter);
    painter.restore();
}

QImage Sheets::inDots(int sheet, int resolution) const {
    const double scale = resolution / 72.0;
    QImage image((m_paper * scale).toSize(), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.scale(scale, scale);
    paint(sheet, painter);
    painter.end();

    // The printer would make a pattern of a grey, in which small letters drown.
    constexpr std::array inks{page::color::ink, page::color::muted, page::color::light, page::color::hairline};
    const auto isInk = [&](QRgb dot) {
        return std::ranges::any_of(inks, [dot](const QColor& ink) {
            constexpr int rounding = 2;
            return std::abs(ink.red() - qRed(dot)) <= rounding && std::abs(ink.green() - qGreen(dot)) <= rounding &&
                   std::abs(ink.blue() - qBlue(dot)) <= rounding;
        });
    };
    image.convertTo(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y)
        for (QRgb& dot : std::span(reinterpret_cast<QRgb*>(image.scanLine(y)), size_t(image.width())))
            dot = qAlpha(dot) < 128 ? qRgb(255, 255, 255) : isInk(dot) ? qRgb(0, 0, 0) : dot | 0xff000000;
    image.reinterpretAsFormat(QImage::Format_RGB32);
    return image;
}

#ifdef Q_OS_WIN
bool asksForFileName(const QPrinter& printer) {
    HANDLE handle = nullptr;
    if (!OpenPrinterW(const_cast<wchar_t*>(qUtf16Printable(printer.printerName())), &handle, nullptr)) return false;
    alignas(PRINTER_INFO_5W) BYTE told[4096];
    DWORD size = 0;
    const bool isTold = GetPrinterW(handle, 5, told, sizeof told, &size);
    ClosePrinter(handle);
    const QString port = isTold ? QString::fromWCharArray(reinterpret_cast<PRINTER_INFO_5W*>(told)->pPortName) : QString();
    return port == "FILE:" || port == "PORTPROMPT:";
}
#else
bool asksForFileName(const QPrinter&) { return false; }
#endif

QCoro::Task<bool> printPages(QPrinter& printer, FinishedDocument document) {
    constexpr int sliceMs = 40;
    const double dotsPerPoint = printer.resolution() / 72.0;
    const bool inDots = needsDots(printer, document.paper);
    const QPageRanges chosen = chosenSheets(printer);
    QPainter painter;
    if (!painter.begin(&printer)) co_return false;

    QElapsedTimer slice;
    slice.start();
    const Sheets sheets(document, paperOf(printer));
    bool isFirst = true;
    for (int i = 0; i < sheets.count(); ++i) {
        if (!chosen.isEmpty() && !chosen.contains(i + 1)) continue;
        if (!std::exchange(isFirst, false) && !printer.newPage()) co_return false;
        painter.resetTransform();
        if (inDots) {
            painter.drawImage(0, 0, sheets.inDots(i, printer.resolution()));
        } else {
            painter.scale(dotsPerPoint, dotsPerPoint);
            sheets.paint(i, painter);
        }
        if (slice.elapsed() < sliceMs) continue;
        co_await QCoro::sleepFor(std::chrono::milliseconds(0));
        slice.restart();
    }
    co_return painter.end() && isTaken(printer);
}
