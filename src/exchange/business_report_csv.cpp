#include "exchange/business_report_csv.h"

#include "exchange/csv.h"
#include "insights/business_report.h"
#include "l10n/l10n.h"
#include "models/format.h"
#include "models/settings.h"

namespace {

using Rows = QList<QStringList>;

QString days(std::optional<double> value) { return value ? csvNum(*value, 1) : QString(); }

/// A name and an amount in each row.
template <class Amounts, class Name>
Rows amounts(const Amounts& list, Name nameOf) {
    Rows rows;
    for (const auto& [key, amount] : list) rows << QStringList{nameOf(key), csvNum(amount)};
    return rows;
}

QStringList taxCells(const QString& title, const QString& count, const TaxLine& line) {
    return {title, count, csvNum(line.net), csvNum(line.tax), csvNum(line.gross)};
}

Rows taxRows(const QList<TaxLine>& lines) {
    Rows rows;
    for (const TaxLine& line : lines) rows << taxCells(csvExact(line.rate, 2) + " %", QString::number(line.count()), line);
    return rows;
}

Rows ranking(const QList<RankedRow>& ranked) {
    Rows rows;
    for (const RankedRow& row : ranked) rows << QStringList{row.label, csvQuantity(row.count), csvNum(row.total)};
    return rows;
}

Rows sales(const BusinessReport& report, const TextValues& tax, const QString& taxName) {
    return Rows{{tr("{tax} summary", tax), tr("Documents"), tr("Net"), taxName, tr("Total")}} + taxRows(report.taxLines) +
           Rows{taxCells(tr("Total"), {}, totalOf(report.taxLines))};
}

Rows purchases(const BusinessReport& report, const TextValues& tax, const QString& taxName) {
    Rows rows = Rows{{tr("{tax} on purchases", tax), tr("Receipts"), tr("Net"), taxName, tr("Total")}} +
                taxRows(report.purchaseTaxLines) +
                Rows{taxCells(tr("Total"), QString::number(report.purchaseCount), totalOf(report.purchaseTaxLines))};
    if (report.hasMarginSales()) rows << QStringList{marginTitle(report, taxName), {}, {}, csvNum(report.marginSchemeVat)};
    return rows << QStringList{tr("{tax} to pay", tax), {}, {}, csvNum(report.taxToPay())};
}

Rows costs(const BusinessReport& report) {
    return Rows{{tr("Costs by category (net)"), tr("Amount")}} +
           amounts(report.costsByCategory, [](ExpenseCategory category) { return label(category); }) +
           amounts(resultLines(report), [](const QString& name) { return name; });
}

Rows received(const BusinessReport& report) {
    return Rows{{tr("Money received"), tr("Amount")}} +
           amounts(report.receivedByMethod, [](const QString& method) { return method; }) +
           Rows{{tr("Total"), csvNum(report.received())}};
}

Rows partsAndLabour(const BusinessReport& report) {
    return {{tr("Parts and labour (net)"), tr("Amount")},
            {tr("Parts sold"), csvNum(report.partsNet)},
            {tr("Cost of parts"), csvNum(report.partsCost)},
            {tr("Margin on parts"), csvNum(report.partsMargin())},
            {tr("Labour and services"), csvNum(report.labourNet)}};
}

Rows workshop(const BusinessReport& report) {
    return {{tr("Workshop"), tr("Value")},
            {tr("Jobs created"), QString::number(report.jobsCreated)},
            {tr("Jobs collected"), QString::number(report.jobsCollected)},
            {tr("Jobs cancelled"), QString::number(report.jobsCancelled)},
            {tr("Average turnaround (days)"), days(report.avgTurnaroundDays())}};
}

Rows technicians(const BusinessReport& report) {
    Rows rows{{tr("Technician"), tr("Jobs"), tr("Net"), tr("Avg. turnaround (days)")}};
    for (const TechStat& person : report.technicians())
        rows << QStringList{person.name, QString::number(person.jobs), csvNum(person.net), days(person.averageDays())};
    return rows;
}

Rows topRepairs(const BusinessReport& report) {
    QList<RankedRow> repairs = report.repairs.top();
    for (RankedRow& row : repairs) row.label = trLabel(row.label);
    return Rows{{tr("Top repairs"), tr("Count"), tr("Net")}} + ranking(repairs);
}

Rows topItems(const BusinessReport& report) {
    return Rows{{tr("Top parts and products"), tr("Qty"), tr("Net")}} + ranking(report.items.top());
}

}  // namespace

QString businessReportCsv(const BusinessReport& report, const AppSettings& settings) {
    const QString taxName = settings.taxLabel();
    const TextValues tax{{"tax", taxName}};
    Rows rows{{tr("Business report"), periodLabel(report)}};
    for (const Rows& section :
         {sales(report, tax, taxName), purchases(report, tax, taxName), costs(report), received(report),
          partsAndLabour(report), workshop(report), technicians(report), topRepairs(report), topItems(report)})
        rows << QStringList() << section;
    return toCsv(rows);
}
