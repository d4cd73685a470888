#include "ui/reports/panels.h"

#include "insights/report_tables.h"
#include "models/format.h"
#include "ui/shared/fitted_text.h"
#include "ui/shared/shop.h"

namespace ui {
namespace {

QString daysAlone(std::optional<double> days) { return days ? fmtNumber(*days, 1) : QStringLiteral("–"); }
const FigureStyle kOnScreen{fmtMoney, fmtNum, daysAlone, fmtTax, true};

enum class Look { plain, heading, sum };

/// One line of a table: a name and its figures at the right.
View line(const QStringList& cells, Look look = Look::plain, const QList<int>& weights = {3, 2, 2, 2}) {
    const Type face = look == Look::heading ? type::small.sized(12).semibold()
                      : look == Look::sum   ? type::body.bold()
                                            : type::body;
    const QColor ink = look == Look::heading ? color::dim : color::text;
    Views views;
    for (qsizetype i = 0; i < cells.size(); ++i)
        views.push_back(i ? FittedText{cells[i], face, ink, Qt::AlignRight}.expand(weights[i])
                          : Text{cells[i], face, ink, 2}.expand(weights[i]));
    return Row{std::move(views)}.pad(0, 3, 0, 3);
}
View amount(const QString& name, double value, Look look = Look::plain) { return line({name, fmtMoney(value)}, look); }
/// Of which one is the sum, if any.
View lines(const QList<QStringList>& rows, qsizetype sum = -1) {
    qsizetype row = 0;
    return each(rows, [&](const QStringList& cells) { return line(cells, row++ == sum ? Look::sum : Look::plain); });
}
View linesWithSum(const QList<QStringList>& rows) { return lines(rows, rows.size() - 1); }

View heading(const QString& title) { return SectionTitle{title}; }
/// Another subject in the same panel.
View nextHeading(const QString& title) { return SectionTitle{title}.pad(0, 14, 0, 0); }

View panel(Views lines) { return Panel{Column{std::move(lines), 0}}; }

QString taxName() { return store().settings().taxLabel(); }
QString withTax(const QString& text, TextValues values = {}) { return ::tr(text, values << std::pair("tax", taxName())); }

/// How many documents the sales stand on, and by which date they count.
QString sourcesOf(const BusinessReport& report) {
    const QString receipts = ::trn(report.receiptCount, "1 receipt", "{n} receipts");
    const QString refunds = ::trn(report.earlierRefundCount, "1 refund", "{n} refunds");
    const TextValues counter{{"amount", fmtMoney(report.counterGross)}, {"receipts", receipts}, {"refunds", refunds}};
    return report.repairsText() + " · " +
           (report.earlierRefundCount > 0 ? ::tr("counter {amount} ({receipts}, {refunds})", counter)
                                          : ::tr("counter {amount} ({receipts})", counter)) +
           ". " + ::tr("Sales count by invoice date, or collection date when there is no invoice; purchases by their date");
}

View ranking(const ReportTable& table) {
    if (table.rows.isEmpty()) return dim(::tr("None in this period."));
    return each(table.rows, [](const QStringList& cells) { return line(cells, Look::plain, {5, 1, 2}); });
}

}  // namespace

View taxPanel(const BusinessReport& report) {
    ReportTable sales = ReportTables(report, kOnScreen).sales();
    sales.columns.removeAt(1);  // how many documents
    for (QStringList& cells : sales.rows) cells.removeAt(1);

    Views parts{heading(sales.title)};
    if (report.taxLines.isEmpty() && !report.hasMarginSales()) {
        parts.push_back(dim(::tr("No sales in this period.")));
    } else {
        parts.push_back(line(sales.columns, Look::heading));
        parts.push_back(lines(sales.rows, report.taxLines.size()));
    }
    parts.push_back(Divider{8});
    parts.push_back(amount(withTax("{tax} on sales"), report.tax()));
    if (report.hasMarginSales())
        parts.push_back(line({marginTitle(report, taxName()), fmtMoney(report.marginSchemeVat)}, Look::plain, {5, 2}));
    const TextValues tax{{"tax", taxName()}};
    parts.push_back(amount(::trn(report.purchaseCount, "{tax} on 1 purchase", "{tax} on {n} purchases", tax),
                           exactSum(-report.purchaseTax())));
    parts.push_back(amount(withTax("{tax} to pay"), report.taxToPay(), Look::sum));
    parts.push_back(Text{sourcesOf(report), type::small.sized(12), color::dim}.pad(0, 8, 0, 0));
    return panel(std::move(parts));
}

View receivedPanel(const BusinessReport& report) {
    const ReportTables tables(report, kOnScreen);
    const ReportTable received = tables.received(), parts = tables.partsAndLabour();
    return panel({heading(received.title),
                  report.receivedByMethod.isEmpty() ? dim(::tr("Nothing received in this period.")) : linesWithSum(received.rows),
                  nextHeading(parts.title), lines(parts.rows, 2)});  // the margin
}

View costsPanel(const BusinessReport& report) {
    const ReportTables tables(report, kOnScreen);
    const ReportTable costs = tables.costs();
    return panel({heading(costs.title),
                  costs.rows.isEmpty() ? dim(::tr("No purchases recorded in this period.")) : lines(costs.rows), Divider{8},
                  linesWithSum(tables.result().rows)});
}

View workshopPanel(const BusinessReport& report) {
    const ReportTables tables(report, kOnScreen);
    const ReportTable workshop = tables.workshop(), technicians = tables.technicians();
    Views parts{heading(workshop.title), lines(workshop.rows),
                line({::tr("Average turnaround"), fmtDays(report.avgTurnaroundDays())}),
                line({::tr("Median turnaround"), fmtDays(report.medianTurnaroundDays())})};
    if (!technicians.rows.isEmpty()) {
        parts.push_back(nextHeading(technicians.title));
        parts.push_back(line({::tr("Name"), ::tr("Jobs"), ::tr("Net"), ::tr("Avg. days")}, Look::heading));
        parts.push_back(lines(technicians.rows));
    }
    return panel(std::move(parts));
}

View topPanel(const BusinessReport& report) {
    const ReportTables tables(report, kOnScreen);
    const ReportTable repairs = tables.topRepairs(), items = tables.topItems();
    return panel({heading(repairs.title), ranking(repairs), nextHeading(items.title), ranking(items)});
}

}  // namespace ui
