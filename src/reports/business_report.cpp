#include "reports/business_report.h"

#include "insights/report_tables.h"
#include "models/format.h"
#include "reports/document_blocks.h"
#include "reports/papers.h"
#include "store/app_store.h"

using namespace page;
using namespace blocks;

namespace {

constexpr double kTileGap = 8, kTileWidth = 126.8;  // four fill the width of a page

Block tile(const QString& label, const QString& value) {
    const Block content = Column{Text(label.toUpper(), {.size = 6.5, .color = color::muted, .bold = true}), Space(3),
                                 Text(value, {.size = 11, .bold = true})};
    return Box({.fill = color::panel, .radius = 5, .padding = {8, 8, 8, 8}}, content).wide(kTileWidth);
}

Block tiles(const BusinessReport& report, const TextValues& tax) {
    Blocks tiles{tile(tr("Sales incl. {tax}", tax), fmtMoney(report.gross())),
                 tile(tr("{tax} on sales", tax), fmtMoney(report.tax())), tile(tr("Money received"), fmtMoney(report.received())),
                 tile(tr("Margin on parts"), fmtMoney(report.partsMargin()))};
    if (report.purchaseCount > 0)
        tiles << tile(tr("Purchases (net)"), fmtMoney(report.purchasesNet()))
              << tile(tr("{tax} to pay", tax), fmtMoney(report.taxToPay()));
    tiles << tile(tr("Jobs collected"), QString::number(report.jobsCollected))
          << tile(tr("Average turnaround"), fmtDays(report.avgTurnaroundDays()));
    return Wrap(tiles, kTileGap);
}

/// Names on the left and figures at the right edge, in columns that tables of as many have in common.
Block drawn(const ReportTable& table) {
    static const QHash<qsizetype, QList<double>> shares{{2, {5, 3}}, {3, {6, 2, 3}}, {4, {4, 2, 3, 3}}, {5, {3, 2, 3, 3, 3}}};
    QList<Table::ColumnInfo> columns;
    for (const double share : shares.value(table.columns.size()))
        columns << Table::ColumnInfo{share, table.columns[columns.size()], columns.isEmpty() ? Align::Left : Align::Right};
    Table drawn(columns);
    for (const QStringList& row : table.rows) drawn.row(QList<Cell>(row.begin(), row.end()));
    return columns.size() == 2 ? drawn.together() : drawn;
}

/// With its heading; nothing for a table without rows.
Block withHeading(const ReportTable& table, const QString& title = {}) {
    return section(title.isEmpty() ? table.title : title, when(!table.rows.isEmpty(), drawn(table)));
}

/// Below the taxes on sales.
Block sources(const BusinessReport& report) {
    const QString receipts = trn(report.receiptCount, "1 receipt", "{n} receipts");
    const QString refunds = trn(report.earlierRefundCount, "1 refund of an earlier sale", "{n} refunds of earlier sales");
    const QString counter = tr("Counter sales {amount} ({details}).",
                               {{"amount", fmtMoney(report.counterGross)},
                                {"details", receipts + (report.earlierRefundCount ? ", " + refunds : QString())}});
    const QString check = tr("Purchases count by their date. Check the figures with your accountant.");
    return Column{Space(4), Text(report.repairsText() + " · " + counter + ' ' + check, {.size = 7.5, .color = color::muted})};
}

Block purchases(const BusinessReport& report, const ReportTable& taxes) {
    const Block none = Text(tr("No purchases recorded in this period."), {.size = 8.5, .color = color::muted});
    return section(taxes.title, report.purchaseCount > 0 ? drawn(taxes) : none);
}

Block toPay(const BusinessReport& report, const TextValues& tax) {
    ReportTable table{{}, {{}, tr("Amount")}, {{tr("{tax} on sales", tax), fmtMoney(report.tax())}}};
    if (report.hasMarginSales())
        table.rows << QStringList{marginTitle(report, tax.first().second.toString()), fmtMoney(report.marginSchemeVat)};
    table.rows << QStringList{tr("{tax} on purchases", tax), fmtMoney(report.purchaseTax())}
               << QStringList{tr("{tax} to pay", tax), fmtMoney(report.taxToPay())};
    return Column{Space(6), drawn(table)};
}

Block costs(const BusinessReport& report, const ReportTables& tables) {
    ReportTable costs = tables.costs();
    costs.rows << QStringList{tr("Total"), fmtMoney(report.purchasesNet())};
    return Column{withHeading(costs), Space(6), drawn(tables.result())};
}

Block workshop(const BusinessReport& report, ReportTable table) {
    table.rows << QStringList{tr("Average turnaround"), fmtDays(report.avgTurnaroundDays())}
               << QStringList{tr("Median turnaround"), fmtDays(report.medianTurnaroundDays())};
    return withHeading(table);
}

Block figures(const BusinessReport& report, const TextValues& tax) {
    const ReportTables tables(report, {fmtMoney, fmtNum, fmtDays, fmtTax, true});
    return Column{
        tiles(report, tax),
        withHeading(tables.sales(), tr("{tax} summary (by invoice or collection date)", tax)),
        sources(report),
        purchases(report, tables.purchases()),
        toPay(report, tax),
        when(!report.costsByCategory.isEmpty(), costs(report, tables)),
        withHeading(tables.received(), tr("Money received by payment method")),
        withHeading(tables.partsAndLabour()),
        workshop(report, tables.workshop()),
        withHeading(tables.technicians(), tr("Technicians (collected jobs)")),
        withHeading(tables.topRepairs()),
        withHeading(tables.topItems()),
    };
}

}  // namespace

FinishedDocument businessReportPaper(const AppStore& store, const BusinessReport& report) {
    const DocumentShop shop = DocumentShop::of(store);
    const QString title = tr("Business report");
    const Document document =
        PdfKit::a4Document(shop, title, periodLabel(report), title, figures(report, {{"tax", shop.settings.taxLabel()}}));
    return {.pages = document, .fileName = reportFileName(report) + ".pdf", .paper = printA4()};
}
