#include "exchange/business_report_csv.h"

#include "exchange/csv.h"
#include "insights/report_tables.h"
#include "l10n/l10n.h"
#include "models/settings.h"

namespace {

QString days(std::optional<double> value) { return value ? csvNum(*value, 1) : QString(); }

const FigureStyle kForPrograms{[](double amount) { return csvNum(amount); }, csvQuantity, days,
                               [](double rate) { return csvExact(rate, 2) + " %"; }, false};

}  // namespace

QString businessReportCsv(const BusinessReport& report, const AppSettings& settings) {
    const ReportTables tables(report, kForPrograms);
    const QString taxName = settings.taxLabel();

    ReportTable sales = tables.sales(), purchases = tables.purchases(), costs = tables.costs(), workshop = tables.workshop(),
                technicians = tables.technicians();
    sales.rows[report.taxLines.size()][1].clear();  // only the amounts have a sum
    if (report.hasMarginSales())
        purchases.rows << QStringList{marginTitle(report, taxName), {}, {}, csvNum(report.marginSchemeVat)};
    purchases.rows << QStringList{tr("{tax} to pay", {{"tax", taxName}}), {}, {}, csvNum(report.taxToPay())};
    costs.rows << tables.result().rows;
    workshop.rows << QStringList{tr("Average turnaround (days)"), days(report.avgTurnaroundDays())};
    technicians.title = technicians.columns.first();
    technicians.columns.last() = tr("Avg. turnaround (days)");

    QList<QStringList> rows{{tr("Business report"), periodLabel(report)}};
    for (const ReportTable& table : {sales, purchases, costs, tables.received(), tables.partsAndLabour(), workshop, technicians,
                                     tables.topRepairs(), tables.topItems()})
        rows << QStringList() << QStringList{table.title} + table.columns.mid(1) << table.rows;
    return toCsv(rows);
}
