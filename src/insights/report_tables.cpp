#include "insights/report_tables.h"

#include "l10n/l10n.h"
#include "models/format.h"
#include "models/settings.h"

ReportTable ReportTables::byTaxRate(const QString& title, const QString& countTitle, QList<TaxLine> lines) const {
    const QString taxName = Fmt::settings().taxLabel();
    ReportTable table{tr(title, {{"tax", taxName}}), {tr("Rate"), countTitle, tr("Net"), taxName, tr("Total")}};
    const auto add = [&](const QString& name, const TaxLine& line) {
        table.rows << QStringList{name, QString::number(line.count()), m_style.money(line.net), m_style.money(line.tax),
                                  m_style.money(line.gross)};
    };
    if (m_style.largestFirst) std::ranges::sort(lines, std::greater(), &TaxLine::rate);
    for (const TaxLine& line : lines) add(m_style.rate(line.rate), line);
    add(tr("Total"), totalOf(lines));
    return table;
}

ReportTable ReportTables::sales() const {
    ReportTable table = byTaxRate(TL_TEXT("{tax} summary"), tr("Documents"), m_report.taxLines);
    if (m_report.hasMarginSales())
        table.rows << QStringList{tr("Margin scheme - second-hand goods"), QString::number(m_report.marginSaleCount),
                                  m_style.money(m_report.marginSalesNet()), m_style.money(m_report.marginSchemeVat),
                                  m_style.money(m_report.marginSales)};
    return table;
}

ReportTable ReportTables::purchases() const {
    return byTaxRate(TL_TEXT("{tax} on purchases"), tr("Receipts"), m_report.purchaseTaxLines);
}

ReportTable ReportTables::costs() const {
    ReportTable table{tr("Costs by category (net)"), {tr("Category"), tr("Amount")}};
    for (const auto& [category, amount] : listed(m_report.costsByCategory))
        table.rows << QStringList{label(category), m_style.money(amount)};
    return table;
}

ReportTable ReportTables::result() const {
    ReportTable table{{}, {{}, tr("Amount")}, {{tr("Sales (net)"), m_style.money(m_report.net())}}};
    if (m_report.hasMarginSales()) table.rows << QStringList{tr("Used devices"), m_style.money(m_report.marginSalesNet())};
    table.rows << QStringList{tr("Purchases (net)"), m_style.money(exactSum(-m_report.purchasesNet()))}
               << QStringList{tr("Sales minus purchases"), m_style.money(m_report.result())};
    return table;
}

ReportTable ReportTables::received() const {
    ReportTable table{tr("Money received"), {tr("Method"), tr("Amount")}};
    for (const auto& [method, amount] : listed(m_report.receivedByMethod))
        table.rows << QStringList{method, m_style.money(amount)};
    table.rows << QStringList{tr("Total"), m_style.money(m_report.received())};
    return table;
}

ReportTable ReportTables::partsAndLabour() const {
    return {tr("Parts and labour (net)"),
            {{}, tr("Amount")},
            {{tr("Parts sold"), m_style.money(m_report.partsNet)},
             {tr("Cost of parts"), m_style.money(m_report.partsCost)},
             {tr("Margin on parts"), m_style.money(m_report.partsMargin())},
             {tr("Labour and services"), m_style.money(m_report.labourNet)}}};
}

ReportTable ReportTables::workshop() const {
    return {tr("Workshop"),
            {{}, tr("Value")},
            {{tr("Jobs created"), QString::number(m_report.jobsCreated)},
             {tr("Jobs collected"), QString::number(m_report.jobsCollected)},
             {tr("Jobs cancelled"), QString::number(m_report.jobsCancelled)}}};
}

ReportTable ReportTables::technicians() const {
    ReportTable table{tr("Technicians"), {tr("Technician"), tr("Jobs"), tr("Net"), tr("Avg. turnaround")}};
    for (const TechStat& person : m_report.technicians())
        table.rows << QStringList{person.name, QString::number(person.jobs), m_style.money(person.net),
                                  m_style.days(person.averageDays())};
    return table;
}

ReportTable ReportTables::ranking(const QString& title, const QStringList& columns, const QList<RankedRow>& rows) const {
    ReportTable table{title, columns};
    for (const RankedRow& row : rows) table.rows << QStringList{row.label, m_style.quantity(row.count), m_style.money(row.total)};
    return table;
}

ReportTable ReportTables::topRepairs() const {
    QList<RankedRow> repairs = m_report.repairs.top();
    for (RankedRow& row : repairs) row.label = trLabel(row.label);
    return ranking(tr("Top repairs"), {tr("Repair"), tr("Count"), tr("Net")}, repairs);
}

ReportTable ReportTables::topItems() const {
    return ranking(tr("Top parts and products"), {tr("Item"), tr("Qty"), tr("Net")}, m_report.items.top());
}
