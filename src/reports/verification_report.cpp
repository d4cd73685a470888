#include "reports/verification_report.h"

#include <QBuffer>
#include <QPainter>

#include "diagnostics/scan_texts.h"
#include "models/format.h"
#include "reports/document_blocks.h"
#include "reports/job_documents.h"
#include "reports/papers.h"
#include "reports/report_service.h"
#include "store/app_store.h"
#include "util/joined.h"

using namespace page;

namespace {

QColor colorOf(RowStatus status) {
    constexpr QColor colors[] = {color::green, color::orange, color::red, color::muted, color::ink};
    return colors[int(status)];
}

QColor batteryColor(std::optional<int> health) { return colorOf(phone::batteryStatus(health)); }
QString batteryText(std::optional<int> health) { return health ? fmtPercent(*health) : "-"; }

Block verdict(const DeviceReport& report) {
    const QColor ink = colorOf(report.worst());
    return Row{Box({.border = ink, .line = 1, .radius = 10, .padding = {8, 4, 8, 4}},
                   Text(report.verdict(), {.size = 9, .color = ink, .bold = true}))};
}

Block batteryBadge(std::optional<int> health) {
    constexpr double size = 74;
    const QColor ink = batteryColor(health);
    return Box({.border = ink, .line = 5, .radius = size / 2, .height = size},
               Column{Text(batteryText(health), {.size = 16, .color = ink, .bold = true, .align = Align::Center}),
                      Text(tr("Battery").toUpper(), {.size = 6, .color = color::muted, .spacing = 1, .align = Align::Center})})
        .wide(size);
}

Block head(const DeviceReport& report) {
    const QString facts = joined({report.osVersion, report.capacity, blocks::serialText(report.serial)}, "  ·  ");
    return Row{Column{Text(report.model, {.size = 18, .bold = true}), Space(2), Text(facts, {.size = 9, .color = color::muted}),
                      Space(6), verdict(report)}
                   .stretch(),
               batteryBadge(report.batteryHealth)}
        .gap(12)
        .middle();
}

Block tile(const QString& caption, const QString& figure, QColor ink) {
    return Box({.fill = color::panel, .radius = 6, .padding = {6, 8, 6, 8}},
               Column{Text(figure, {.size = 14, .color = ink, .bold = true, .align = Align::Center}), Space(2),
                      Text(caption, {.size = 7, .color = color::muted, .align = Align::Center})})
        .stretch();
}

Block tiles(const DeviceReport& report) {
    const auto count = [](int found, QColor bad) { return found ? bad : color::green; };
    return Row{tile(tr("Battery health"), batteryText(report.batteryHealth), batteryColor(report.batteryHealth)),
               tile(tr("Charge cycles"), report.cycles ? QString::number(*report.cycles) : "-", color::ink),
               tile(tr("Storage"), report.capacity.isEmpty() ? "-" : report.capacity, color::ink),
               tile(tr("Problems"), QString::number(report.problems()), count(report.problems(), color::red)),
               tile(tr("Attention"), QString::number(report.attention()), count(report.attention(), color::orange))}
        .gap(6)
        .even();
}

Block section(const ReportSection& section) {
    // So close that a phone's thirty rows stand on one sheet, in every language.
    constexpr double size = 8;
    Table table({{2.6}, {6.65}, {1.75, {}, Align::Right}}, {.text = {.size = size}, .padding = {4, 1.6, 4, 1.6}});
    for (const ReportRow& row : section.rows) {
        const QString status = label(row.status);
        table.row({{trLabel(row.label), {.size = size, .color = color::muted}},
                   scanText(row.value),
                   {status.isEmpty() ? status : tr(status),
                    {.size = size, .color = colorOf(row.status), .bold = true, .align = Align::Right}}});
    }
    const TextStyle title{.size = 7.5, .color = color::accent, .bold = true, .spacing = 1.1};
    return Column{Column{Space(8), Text(trLabel(section.title).toUpper(), title), Space(4)}.leadingNext(), table};
}

QString closingNote(const DeviceReport& report, const QString& readBy) {
    const QString date = fmtDateTime(report.time);
    return (readBy.trimmed().isEmpty() ? tr("Read over USB on {date}.", {{"date", date}})
                                       : tr("Read over USB on {date} by {name}.", {{"date", date}, {"name", readBy}})) +
           ' ' +
           tr("Values come from the device itself. Parts marked \"Not checked\" were not confirmed; Apple and Android devices "
              "list "
              "replaced parts in their own settings. This report describes the device at the time of testing.");
}

Document pages(const DocumentShop& shop, const DeviceReport& report, const QString& readBy) {
    Blocks body{head(report), Space(10), tiles(report)};
    for (const ReportSection& one : report.sections) body << section(one);
    body << Space(8) << Text(closingNote(report, readBy), {.size = 7, .color = color::muted});
    return PdfKit::a4Document(shop, tr("Verification report {device}", {{"device", report.model}}), fmtDateTime(report.time),
                              tr("Verification report"), body);
}

}  // namespace

FinishedDocument verificationReport(const AppStore& store, const DeviceReport& report, const QString& readBy) {
    const DocumentShop shop = DocumentShop::of(store);
    return {.pages = inDocumentLanguage(shop.settings, nullptr, [&] { return pages(shop, report, readBy); }),
            .fileName = documentFileName(tr("Verification"), report.fileStem()),
            .paper = printA4()};
}

/// All pages, one below the other.
static QImage pictureOf(const Document& pages) {
    constexpr double dpi = 150;
    QImage all = pages.toImage(0, dpi);
    for (int page = 1; page < pages.pageCount(); ++page) {
        const int height = all.height();
        const QImage next = pages.toImage(page, dpi);
        all = all.copy(0, 0, all.width(), height + next.height());
        QPainter(&all).drawImage(0, height, next);
    }
    return all;
}

QCoro::Task<QStringList> saveVerificationReport(FinishedDocument document) {
    QByteArray picture;
    QBuffer buffer(&picture);
    pictureOf(document.pages).save(&buffer, "PNG");
    const QString pdf = co_await ReportService::saveBytes(document.pdf(), document.fileName);
    co_return {pdf, co_await ReportService::saveBytes(picture, document.fileName.chopped(4) + ".png")};
}
