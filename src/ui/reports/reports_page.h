#pragma once
#include "insights/report_figures.h"
#include "ui/kit/date_range.h"
#include "ui/pages.h"
#include "ui/shared/kept.h"
#include "ui/shared/shop.h"

namespace ui {

/// What the month-by-month chart shows.
enum class TrendMetric { sales, received, purchases, result, jobs };

/// The shop's business figures for one period, and the service reports of its jobs.
/// What is chosen here lasts until the page is left, apart from the saved views.
class ReportsPage : public Screen {
public:
    ReportsPage();

protected:
    View build() override;

private:
    Period period() const;

    // reports_page.cpp
    View periods(const BusinessReport& report);
    View tiles(const BusinessReport& report);
    View panels(const BusinessReport& report);
    Flow pickDays();
    Task<> exportReport(BusinessReport report, bool asPdf);

    // trends.cpp
    View trends();
    View ranking();
    View savedViews();
    Flow saveView();
    Flow removeView(QString name);
    void applyView(const SavedReportView& view);

    // service_reports.cpp
    View serviceReports();
    View reportRow(const Job& job);
    Task<> giveOut(QString jobId, bool prints);

    struct ShopFigures : Figures {
        ShopFigures() : Figures(store()) {}
    };
    friend ReadPart readReportsAhead(ShopCopy shop);
    const Kept<ShopFigures> m_figures;
    ReportPeriod m_period = ReportPeriod::thisMonth;
    std::optional<DateRange> m_days;  ///< picked for a custom period; kept while another one is shown
    TrendMetric m_trend = TrendMetric::sales;
    BreakdownBy m_by = BreakdownBy::repair;
    Measure m_measure = Measure::total;
};

/// Questions about the shop in the user's own words, answered by the assistant.
Task<> showAskDialog(Caller from);

}  // namespace ui
