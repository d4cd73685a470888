#include "reports/document_blocks.h"

#include "models/format.h"
#include "rules/own_words.h"
#include "util/handwriting.h"

using namespace page;

namespace {

Block titledBox(const QString& boxTitle, const QString& name, const Blocks& details) {
    return blocks::box(boxTitle, Blocks{Text(name, {.size = 11, .bold = true}), Space(4)} + details);
}

constexpr double kSignatureHeight = 46;

}  // namespace

Block blocks::heading(const QString& title) {
    const TextStyle style{.size = 8, .color = color::accent, .bold = true, .spacing = 1.2};
    return Column{Space(14), Text(title.toUpper(), style), Space(6)}.leadingNext();
}

Block blocks::section(const QString& title, const Block& content) {
    return content.isNothing() ? Block() : Column{heading(title), content};
}

Block blocks::textSection(const QString& title, const QString& text) {
    return section(title, when(!text.trimmed().isEmpty(), Text(text)));
}

Row blocks::columns(const Blocks& blocks, double gap) {
    Blocks equal;
    for (const Block& block : blocks) equal << (block.isNothing() ? Space(0) : block).stretch();
    return Row(equal).gap(gap);
}

Block blocks::box(const QString& title, const Blocks& content) {
    const Block caption = Text(title.toUpper(), {.size = 7, .color = color::muted, .bold = true});
    return Box({.fill = color::panel, .radius = 6, .padding = {10, 10, 10, 10}}, Column(Blocks{caption, Space(4)} + content));
}

Block blocks::kv(const QString& key, const QString& value) {
    if (value.trimmed().isEmpty()) return {};
    // The smaller key stands on the same line as its value.
    const Block caption = Column{Space(1), Text(key, {.size = 8, .color = color::muted})};
    return Column{Row{caption.wide(74), Text(value).stretch()}, Space(2)};
}

Block blocks::customerBox(const Customer* customer, const AppSettings& settings, const QString& title) {
    if (!customer) return titledBox(title, tr("Unknown customer"), {});
    return titledBox(title, customer->name,
                     {
                         kv(tr("Contact"), customer->contactPerson),
                         kv(settings.registrationTitle(customer->registrationNo), customer->registrationNo),
                         kv(tr("Address"), customer->address),
                         kv(tr("Phone"), customer->phone),
                         kv(tr("Email"), customer->email),
                     });
}

Block blocks::deviceBox(const Device* device) {
    if (!device) return titledBox(tr("Device"), tr("Unknown device"), {});
    const QString title = device->title(), type = label(device->type);
    return titledBox(tr("Device"), title,
                     {
                         kv(tr("Type"), type == title ? QString() : type),
                         kv(tr("Serial/IMEI"), device->serial),
                         kv(tr("Asset tag"), device->assetTag),
                         kv(tr("OS"), systemText(device->os, device->osVersion)),
                     });
}

QString blocks::serialText(const QString& serial) {
    // A line may end between two numbers, but not after the label.
    return serial.isEmpty() ? QString() : tr("S/N {serial}").replace(' ', QChar::Nbsp).replace("{serial}", serial);
}

Block blocks::lineTable(const QList<LineItem>& lines, const Block& total) {
    Table table({{6, tr("Description")},
                 {1, tr("Qty"), Align::Right},
                 {2, tr("Unit price"), Align::Right},
                 {2, tr("Amount"), Align::Right}});
    for (const LineItem& line : lines) {
        const QString serial = line.serial.isEmpty() ? QString() : '\n' + serialText(line.serial);
        table.row(
            {nameOfLine(line) + serial, fmtNum(line.qty), fmtUnitPrice(line.unitPrice), fmtMoney(line.qty * line.unitPrice)});
    }
    return table.sums(total);
}

Block blocks::sumRow(const QString& label, const QString& value, const TextStyle& style) {
    return Box({.padding = {0, 1.5, 0, 1.5}}, Row{Text(label, style).stretch(), Text(value, style)}.gap(6));
}

Block blocks::sums(const Blocks& rows, double width) {
    const double tablePadding = Table::Style().padding.right();
    return Box({.padding = {0, 0, tablePadding, 0}}, Column(rows)).wide(width + tablePadding).atRight().together();
}

Block blocks::lineRounding(double rounding) { return when(rounding != 0, sumRow(tr("Rounding"), fmtMoney(rounding))); }

Block blocks::totals(const Job& job, const AppSettings& settings) {
    const int decimals = settings.currencyDecimals;
    const Totals exact = job.totals(settings), totals = exact.rounded(decimals);
    return sums({
        lineRounding(lineRoundingOf(job.lineItems, exact, decimals)),
        when(settings.showsTax(totals.rate), Column{sumRow(totals.inclusive ? tr("Net") : tr("Subtotal"), fmtMoney(totals.net)),
                                                    sumRow(fmtTax(totals.rate), fmtMoney(totals.tax)), Rule()}),
        sumRow(tr("Total"), fmtMoney(totals.gross), {.size = 11, .bold = true}),
        when(totals.inclusive && totals.rate > 0,
             sumRow(tr("Prices include {tax}.", {{"tax", settings.taxLabel()}}), {}, {.size = 7, .color = color::muted})),
    });
}

Block blocks::lines(const Job& job, const AppSettings& settings) {
    return lineTable(job.lineItems, Column{Space(6), totals(job, settings)});
}

QString blocks::warrantyText(int days) {
    return trn(days, "Warranty: {n} day from collection.", "Warranty: {n} days from collection.");
}

Block blocks::warrantyAndTerms(const AppSettings& settings, std::optional<int> warrantyDays, bool onInvoice) {
    const int days = warrantyDays.value_or(0);
    const bool isCovered = days > 0 || !warrantyDays;
    QString terms = settings.reportTermsText(isCovered);
    // The built-in ones begin with what the warranty covers, which is listed in a report.
    if (const QString others = settings.reportTermsText(false); onInvoice && terms != others)
        terms =
            tr("The warranty covers the parts and labour listed on this invoice for the stated period and does not limit your "
               "statutory rights.") +
            ' ' + others;
    return section(tr("Warranty and terms"),
                   Column{
                       when(days > 0, Column{Text(warrantyText(days), {.bold = true}), Space(2)}.leadingNext()),
                       Text(terms, {.size = 8, .color = color::muted}),
                   });
}

QImage blocks::media(const DocumentShop& shop, const QString& name, QSizeF frame) {
    return name.isEmpty() ? QImage() : readPicture(shop.mediaFile(name), frame);
}

QImage blocks::handwriting(const DocumentShop& shop, const QString& name) {
    constexpr QSizeF widestPad(1200, 1200);  // sharp enough when little of it is left
    const QImage written = handwritingOn(media(shop, name, widestPad));
    const int enough = qRound(kSignatureHeight * 4);
    return written.height() > enough ? written.scaledToHeight(enough, Qt::SmoothTransformation) : written;
}

Block blocks::signature(const QString& caption, const QImage& picture, std::optional<DateTime> at) {
    const QSizeF frame = QSizeF(picture.size()).scaled(1e4, kSignatureHeight, Qt::KeepAspectRatio);
    return Column{
        Box({.height = kSignatureHeight}, Picture(picture, frame)),
        signatureLine(at ? caption + " · " + fmtDateTime(*at) : caption),
    };
}

Block blocks::signatureLine(const QString& caption) {
    return Column{Rule(), Space(3), Text(caption, {.size = 8, .color = color::muted})};
}

Block blocks::tick(const QString& text) {
    const Block cross = Text("x", {.size = 6.5, .bold = true, .align = Align::Center});
    const Block square = Box({.border = color::ink, .line = 0.7, .height = 8}, cross).wide(8);
    return Column{Row{Column{Space(1), square}, Text(text, {.size = 8.5}).stretch()}.gap(6), Space(3)};
}
