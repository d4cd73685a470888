#pragma once
#include "insights/business_report.h"

/// How a medium writes the figures of a report.
struct FigureStyle {
    QString (*money)(double amount);
    QString (*quantity)(double quantity);
    QString (*days)(std::optional<double> days);
    QString (*rate)(double percent);  ///< of the tax
    bool largestFirst;                ///< else in the order in which they were first met
};

struct ReportTable {
    QString title;
    QStringList columns;
    QList<QStringList> rows;
};

/// The business report as tables of texts: paper, screen and spreadsheet draw the same rows.
class ReportTables {
public:
    ReportTables(const BusinessReport& report, const FigureStyle& style) : m_report(report), m_style(style) {}

    ReportTable sales() const;  ///< by tax rate, like the purchases, and with their sum; below it what is taxed apart
    ReportTable purchases() const;
    ReportTable costs() const;
    ReportTable result() const;  ///< what they leave of the sales
    ReportTable received() const;
    ReportTable partsAndLabour() const;
    ReportTable workshop() const;  ///< without the turnaround
    ReportTable technicians() const;
    ReportTable topRepairs() const;
    ReportTable topItems() const;

private:
    ReportTable byTaxRate(const QString& title, const QString& countTitle, QList<TaxLine> lines) const;
    ReportTable ranking(const QString& title, const QStringList& columns, const QList<RankedRow>& rows) const;
    /// As they are listed in this medium.
    template <class Amounts>
    auto listed(const Amounts& amounts) const {
        return m_style.largestFirst ? byAmount(amounts) : QList(amounts.begin(), amounts.end());
    }

    const BusinessReport& m_report;
    const FigureStyle m_style;
};
