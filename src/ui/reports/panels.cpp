#include "ui/reports/panels.h"

#include "models/format.h"
#include "ui/shared/fitted_text.h"
#include "ui/shared/shop.h"

namespace ui {
namespace {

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
                          : oneLine(cells[i], face, ink).expand(weights[i]));
    return Row{std::move(views)}.pad(0, 3, 0, 3);
}
View amount(const QString& name, double value, Look look = Look::plain) { return line({name, fmtMoney(value)}, look); }
View count(const QString& name, int value) { return line({name, QString::number(value)}); }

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

View ranking(const QList<RankedRow>& rows) {
    if (rows.isEmpty()) return dim(::tr("None in this period."));
    return each(rows, [](const RankedRow& row) {
        return line({row.label, fmtNum(row.count), fmtMoney(row.total)}, Look::plain, {5, 1, 2});
    });
}

}  // namespace

View taxPanel(const BusinessReport& report) {
    Views lines{heading(withTax("{tax} summary"))};
    const auto row = [&](const QString& name, const TaxLine& tax, Look look = Look::plain) {
        lines.push_back(line({name, fmtMoney(tax.net), fmtMoney(tax.tax), fmtMoney(tax.gross)}, look));
    };
    if (report.taxLines.isEmpty()) {
        lines.push_back(dim(::tr("No sales in this period.")));
    } else {
        lines.push_back(line({::tr("Rate"), ::tr("Net"), taxName(), ::tr("Total")}, Look::heading));
        for (const TaxLine& tax : byRate(report.taxLines)) row(taxName() + ' ' + fmtPercent(tax.rate), tax);
        row(::tr("Total"), totalOf(report.taxLines), Look::sum);
    }
    lines.push_back(Divider{8});
    lines.push_back(amount(withTax("{tax} on sales"), report.tax()));
    if (report.hasMarginSales())
        lines.push_back(line({marginTitle(report, taxName()), fmtMoney(report.marginSchemeVat)}, Look::plain, {5, 2}));
    const TextValues tax{{"tax", taxName()}};
    lines.push_back(amount(::trn(report.purchaseCount, "{tax} on 1 purchase", "{tax} on {n} purchases", tax),
                           exactSum(-report.purchaseTax())));
    lines.push_back(amount(withTax("{tax} to pay"), report.taxToPay(), Look::sum));
    lines.push_back(Text{sourcesOf(report), type::small.sized(12), color::dim}.pad(0, 8, 0, 0));
    return panel(std::move(lines));
}

View receivedPanel(const BusinessReport& report) {
    Views lines{heading(::tr("Money received"))};
    const auto methods = byAmount(report.receivedByMethod);
    for (const auto& [method, received] : methods) lines.push_back(amount(method, received));
    lines.push_back(methods.isEmpty() ? dim(::tr("Nothing received in this period."))
                                      : amount(::tr("Total"), report.received(), Look::sum));
    lines.push_back(nextHeading(::tr("Parts and labour (net)")));
    lines.push_back(amount(::tr("Parts sold"), report.partsNet));
    lines.push_back(amount(::tr("Cost of parts"), report.partsCost));
    lines.push_back(amount(::tr("Margin on parts"), report.partsMargin(), Look::sum));
    lines.push_back(amount(::tr("Labour and services"), report.labourNet));
    return panel(std::move(lines));
}

View costsPanel(const BusinessReport& report) {
    Views lines{heading(::tr("Costs by category (net)"))};
    for (const auto& [category, cost] : byAmount(report.costsByCategory)) lines.push_back(amount(label(category), cost));
    if (report.costsByCategory.isEmpty()) lines.push_back(dim(::tr("No purchases recorded in this period.")));
    lines.push_back(Divider{8});
    const auto result = resultLines(report);
    for (const auto& [name, value] : result)
        lines.push_back(amount(name, value, name == result.last().first ? Look::sum : Look::plain));
    return panel(std::move(lines));
}

View workshopPanel(const BusinessReport& report) {
    Views lines{heading(::tr("Workshop")), count(::tr("Jobs created"), report.jobsCreated),
                count(::tr("Jobs collected"), report.jobsCollected), count(::tr("Jobs cancelled"), report.jobsCancelled),
                line({::tr("Median turnaround"), fmtDays(report.medianTurnaroundDays())})};
    const QList<TechStat> people = report.technicians();
    if (!people.isEmpty()) {
        lines.push_back(nextHeading(::tr("Technicians")));
        lines.push_back(line({::tr("Name"), ::tr("Jobs"), ::tr("Net"), ::tr("Avg. days")}, Look::heading));
    }
    for (const TechStat& person : people) {
        const std::optional<double> days = person.averageDays();
        lines.push_back(line(
            {person.name, QString::number(person.jobs), fmtMoney(person.net), days ? fmtNumber(*days, 1) : QStringLiteral("–")}));
    }
    return panel(std::move(lines));
}

View topPanel(const BusinessReport& report) {
    QList<RankedRow> repairs = report.repairs.top();
    for (RankedRow& row : repairs) row.label = ::trLabel(row.label);
    return panel({heading(::tr("Top repairs")), ranking(repairs), nextHeading(::tr("Top parts and products")),
                  ranking(report.items.top())});
}

}  // namespace ui
