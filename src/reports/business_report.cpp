#include "reports/business_report.h"

#include "insights/business_report.h"
#include "models/format.h"
#include "reports/document_blocks.h"
#include "reports/papers.h"
#include "store/app_store.h"

using namespace page;
using namespace blocks;

namespace {

constexpr double kTileGap = 8, kTileWidth = 126.8;  // four fill the width of a page

/// The report as blocks.
class Sections {
public:
    Sections(const BusinessReport& report, const AppSettings& settings)
        : m_report(report), m_tax{{"tax", settings.taxLabel()}} {}

    Column all() const {
        return Column{tiles(),       sales(),    purchases(),   toPay(),      costs(),   received(),
                      partsLabour(), workshop(), technicians(), topRepairs(), topItems()};
    }

private:
    using Fact = std::pair<QString, QString>;

    QString taxName() const { return m_tax.first().second.toString(); }

    static Block tile(const QString& label, const QString& value) {
        const Block content = Column{Text(label.toUpper(), {.size = 6.5, .color = color::muted, .bold = true}), Space(3),
                                     Text(value, {.size = 11, .bold = true})};
        return Box({.fill = color::panel, .radius = 5, .padding = {8, 8, 8, 8}}, content).wide(kTileWidth);
    }

    Block tiles() const {
        const BusinessReport& r = m_report;
        QList<Fact> facts{{tr("Sales incl. {tax}", m_tax), fmtMoney(r.gross())},
                          {tr("{tax} on sales", m_tax), fmtMoney(r.tax())},
                          {tr("Money received"), fmtMoney(r.received())},
                          {tr("Margin on parts"), fmtMoney(r.partsMargin())}};
        if (r.purchaseCount > 0)
            facts << Fact{tr("Purchases (net)"), fmtMoney(r.purchasesNet())}
                  << Fact{tr("{tax} to pay", m_tax), fmtMoney(r.taxToPay())};
        facts << Fact{tr("Jobs collected"), QString::number(r.jobsCollected)}
              << Fact{tr("Average turnaround"), fmtDays(r.avgTurnaroundDays())};
        Blocks tiles;
        for (const auto& [label, value] : facts) tiles << tile(label, value);
        return Wrap(tiles, kTileGap);
    }

    /// One line a rate, the highest first, and the sum.
    Block taxTable(const QList<TaxLine>& lines, const QString& countTitle) const {
        Table table({{3, tr("Rate")},
                     {2, countTitle, Align::Right},
                     {3, tr("Net"), Align::Right},
                     {3, taxName(), Align::Right},
                     {3, tr("Total"), Align::Right}});
        const auto row = [&](const QString& title, const TaxLine& line) {
            table.row({title, QString::number(line.count()), fmtMoney(line.net), fmtMoney(line.tax), fmtMoney(line.gross)});
        };
        for (const TaxLine& line : byRate(lines)) row(taxName() + ' ' + fmtPercent(line.rate), line);
        row(tr("Total"), totalOf(lines));
        return table;
    }

    /// Labels with their values at the right edge.
    static Block facts(const QList<Fact>& rows, const QString& valueTitle, const QString& labelTitle = {}) {
        Table table({{5, labelTitle}, {3, valueTitle, Align::Right}});
        for (const auto& [label, value] : rows) table.row({label, value});
        return table.together();
    }

    Block sales() const {
        const BusinessReport& r = m_report;
        const QString receipts = trn(r.receiptCount, "1 receipt", "{n} receipts");
        const QString refunds = trn(r.earlierRefundCount, "1 refund of an earlier sale", "{n} refunds of earlier sales");
        const QString counter = tr("Counter sales {amount} ({details}).",
                                   {{"amount", fmtMoney(r.counterGross)},
                                    {"details", receipts + (r.earlierRefundCount ? ", " + refunds : QString())}});
        const QString check = tr("Purchases count by their date. Check the figures with your accountant.");
        return section(tr("{tax} summary (by invoice or collection date)", m_tax),
                       Column{taxTable(r.taxLines, tr("Documents")), Space(4),
                              Text(r.repairsText() + " · " + counter + ' ' + check, {.size = 7.5, .color = color::muted})});
    }

    Block purchases() const {
        const Block none = Text(tr("No purchases recorded in this period."), {.size = 8.5, .color = color::muted});
        return section(tr("{tax} on purchases", m_tax),
                       m_report.purchaseCount > 0 ? taxTable(m_report.purchaseTaxLines, tr("Receipts")) : none);
    }

    Block toPay() const {
        const BusinessReport& r = m_report;
        QList<Fact> rows{{tr("{tax} on sales", m_tax), fmtMoney(r.tax())}};
        if (r.hasMarginSales()) rows << Fact{marginTitle(r, taxName()), fmtMoney(r.marginSchemeVat)};
        rows << Fact{tr("{tax} on purchases", m_tax), fmtMoney(r.purchaseTax())}
             << Fact{tr("{tax} to pay", m_tax), fmtMoney(r.taxToPay())};
        return Column{Space(6), facts(rows, tr("Amount"))};
    }

    Block costs() const {
        if (m_report.costsByCategory.isEmpty()) return {};
        QList<Fact> rows;
        for (const auto& [category, amount] : byAmount(m_report.costsByCategory))
            rows << Fact{label(category), fmtMoney(amount)};
        for (const auto& [name, amount] : resultLines(m_report)) rows << Fact{name, fmtMoney(amount)};
        return section(tr("Costs by category (net)"), facts(rows, tr("Amount"), tr("Category")));
    }

    Block received() const {
        QList<Fact> rows;
        for (const auto& [method, amount] : byAmount(m_report.receivedByMethod)) rows << Fact{method, fmtMoney(amount)};
        rows << Fact{tr("Total"), fmtMoney(m_report.received())};
        return section(tr("Money received by payment method"), facts(rows, tr("Amount"), tr("Method")));
    }

    Block partsLabour() const {
        return section(tr("Parts and labour (net)"), facts({{tr("Parts sold"), fmtMoney(m_report.partsNet)},
                                                            {tr("Cost of parts"), fmtMoney(m_report.partsCost)},
                                                            {tr("Margin on parts"), fmtMoney(m_report.partsMargin())},
                                                            {tr("Labour and services"), fmtMoney(m_report.labourNet)}},
                                                           tr("Amount")));
    }

    Block workshop() const {
        return section(tr("Workshop"), facts({{tr("Jobs created"), QString::number(m_report.jobsCreated)},
                                              {tr("Jobs collected"), QString::number(m_report.jobsCollected)},
                                              {tr("Jobs cancelled"), QString::number(m_report.jobsCancelled)},
                                              {tr("Average turnaround"), fmtDays(m_report.avgTurnaroundDays())},
                                              {tr("Median turnaround"), fmtDays(m_report.medianTurnaroundDays())}},
                                             tr("Value")));
    }

    Block technicians() const {
        if (m_report.techStats.isEmpty()) return {};
        Table table({{4, tr("Technician")},
                     {2, tr("Jobs"), Align::Right},
                     {3, tr("Net"), Align::Right},
                     {3, tr("Avg. turnaround"), Align::Right}});
        for (const TechStat& person : m_report.technicians())
            table.row({person.name, QString::number(person.jobs), fmtMoney(person.net), fmtDays(person.averageDays())});
        return section(tr("Technicians (collected jobs)"), table);
    }

    static Block ranking(const QString& title, const QString& name, const QString& count, const QList<RankedRow>& rows) {
        if (rows.isEmpty()) return {};
        Table table({{6, name}, {2, count, Align::Right}, {3, tr("Net"), Align::Right}});
        for (const RankedRow& row : rows) table.row({row.label, fmtNum(row.count), fmtMoney(row.total)});
        return section(title, table);
    }

    Block topRepairs() const {
        QList<RankedRow> rows = m_report.repairs.top();
        for (RankedRow& row : rows) row.label = trLabel(row.label);
        return ranking(tr("Top repairs"), tr("Repair"), tr("Count"), rows);
    }
    Block topItems() const { return ranking(tr("Top parts and products"), tr("Item"), tr("Qty"), m_report.items.top()); }

    const BusinessReport& m_report;
    const TextValues m_tax;  ///< what the shop calls its tax
};

}  // namespace

FinishedDocument businessReportPaper(const AppStore& store, const BusinessReport& report) {
    const DocumentShop shop = DocumentShop::of(store);
    const QString title = tr("Business report");
    const Document document =
        PdfKit::a4Document(shop, title, periodLabel(report), title, Sections(report, shop.settings).all());
    return {.pages = document, .fileName = reportFileName(report) + ".pdf", .paper = printA4()};
}
