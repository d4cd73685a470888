#include "ui/reports/reports_page.h"

#include <QDir>

#include "exchange/business_report_csv.h"
#include "messaging/ai_client.h"
#include "models/format.h"
#include "models/money.h"
#include "reports/business_report.h"
#include "reports/report_service.h"
#include "ui/kit/into.h"
#include "ui/pages.h"
#include "ui/reports/panels.h"
#include "ui/shared/common.h"
#include "ui/shared/figure_tile.h"
#include "ui/shared/files.h"
#include "ui/shared/score_ring.h"
#include "util/files.h"
#include "util/worker.h"

namespace ui {

View reportsPage() { return part<ReportsPage>(); }
ReadPart readReportsAhead(ShopCopy shop) { return Kept<ReportsPage::ShopFigures>::readAhead(shop); }

ReportsPage::ReportsPage() {
    m_figures->follow(store());
    store().onChange(this, [this] {
        m_figures->follow(store());
        rebuildWhenSeen();
    });
}

// ---- the period ------------------------------------------------------------------------------

Period ReportsPage::period() const {
    if (m_period != ReportPeriod::custom || !m_days) return periodOf(m_period, DateTime::now());
    return {momentOf(m_days->first), momentOf(m_days->last).dayAfter(1)};
}

View ReportsPage::periods(const BusinessReport& report) {
    return Wrap{each(valuesOf<ReportPeriod>(), [&](ReportPeriod value) {
        const bool isShown = m_period == value, isCustom = value == ReportPeriod::custom;
        const QString text = isCustom && isShown && m_days ? periodLabel(report) : label(value);
        return Chip{text, isShown, isCustom ? Action([this] { pickDays(); }) : into(this, m_period, value)};
    })};
}

Flow ReportsPage::pickDays() {
    const QDate today = dayOf(DateTime::now());
    const DateRange thisMonth{QDate(today.year(), today.month(), 1), today};
    const DateRangeQuestion question{.title = tr("Choose the days"),
                                     .initial = m_days.value_or(thisMonth),
                                     .limits = {QDate(2000, 1, 1), QDate(today.year() + 1, 12, 31)},
                                     .text = [](QDate day) { return fmtDate(momentOf(day)); }};
    const std::optional<DateRange> days = co_await pickDateRange(this, question);
    if (!days) co_return;
    m_days = days;
    m_period = ReportPeriod::custom;
    rebuild();
}

// ---- the page --------------------------------------------------------------------------------

View ReportsPage::build() {
    const BusinessReport& report = m_figures->report(period());
    const auto ask = [this] {
        return OutlinedButton{tr("Ask about your shop"), [this] { return showAskDialog(this); }, "auto_awesome"};
    };
    const auto exportAs = [this](bool asPdf) {
        return [this, asPdf] { return exportReport(m_figures->report(period()), asPdf); };
    };
    const auto hours = [&] { return hoursPanel(report.from, report.to); };
    const View actions =
        Wrap{{when(aiEnabled(store().settings()), ask), OutlinedButton{tr("Spreadsheet"), exportAs(false), "table_chart"},
              Button{tr("Print / PDF"), exportAs(true), "print"}}};
    return Scroll{
        Column{{PageHeader{.title = tr("Reports"), .subtitle = tr("Business figures and service reports"), .toolbar = true},
                periods(report), Wrap{{dim(periodLabel(report)), actions}, 12, 8, Spread::Between}, tiles(report), panels(report),
                ranking(), when(store().settings().timeClock || !store().timeEntries().isEmpty(), hours), serviceReports()},
               14}
            .pad(pagePadding(this).left())};
}

View ReportsPage::tiles(const BusinessReport& report) {
    const ShopStanding& now = m_figures->standing();
    const QString taxName = store().settings().taxLabel();
    const TextValues tax{{"tax", taxName}};
    const auto signedInk = [](double value, QColor otherwise) { return value >= 0 ? color::good : otherwise; };
    const QString score = now.healthScore ? QString::number(*now.healthScore) + " / 100" : QStringLiteral("–");

    Views tiles{figureTile("point_of_sale", tr("Sales incl. {tax}", tax), fmtMoney(report.gross()), color::sales),
                figureTile("account_balance", tr("{tax} on sales", tax), fmtMoney(report.tax()), color::moneyOut),
                figureTile("payments", tr("Money received"), fmtMoney(report.received()), color::moneyIn),
                figureTile("memory", tr("Margin on parts"), fmtMoney(report.partsMargin()),
                           signedInk(report.partsMargin(), color::error)),
                figureTile("shopping_basket", tr("Purchases (net)"), fmtMoney(report.purchasesNet()), color::moneyOut),
                figureTile("request_quote", tr("{tax} to pay", tax), fmtMoney(report.taxToPay()),
                           report.taxToPay() >= 0 ? color::warn : color::good),
                figureTile("task_alt", tr("Jobs collected"), QString::number(report.jobsCollected), color::good),
                figureTile("schedule", tr("Average turnaround"), fmtDays(report.avgTurnaroundDays()), color::sales),
                figureTile("receipt_long", tr("Unpaid invoices ({count})", {{"count", now.unpaidInvoices}}),
                           fmtMoney(now.outstanding), now.unpaidInvoices > 0 ? color::warn : color::good)};
    if (report.marginSaleCount != 0)
        tiles.push_back(
            figureTile("devices_other", marginTitle(report, taxName), fmtMoney(report.marginSchemeVat), color::moneyOut));
    if (isOwed(now.owedToCustomers))
        tiles.push_back(
            figureTile("redeem", tr("Owed to customers (credit and points)"), fmtMoney(now.owedToCustomers), color::moneyOut));
    tiles.push_back(figureTile("monitor_heart", tr("Average health score"), score, scoreColor(now.healthScore)));
    return evenTiles(std::move(tiles), qRound((isWide(this) ? 190 : 200) * textScale()));
}

/// In two columns where there is room.
View ReportsPage::panels(const BusinessReport& report) {
    Views panels{taxPanel(report), receivedPanel(report), costsPanel(report), trends(), workshopPanel(report), topPanel(report)};
    constexpr int gap = 14;
    if (!isWide(this)) return Column{std::move(panels), gap};
    Views columns[2];
    for (size_t i = 0; i < panels.size(); ++i) columns[i % 2].push_back(std::move(panels[i]));
    return Row{{Column{std::move(columns[0]), gap}.expand(), Column{std::move(columns[1]), gap}.expand()}, gap, Cross::Start};
}

// ---- the report on paper and as a spreadsheet ----------------------------------------------------

Task<> ReportsPage::exportReport(BusinessReport report, bool asPdf) {
    const Caller page(this);  // what came of it is told also when another page is open by then
    try {
        if (asPdf) {
            co_await ReportService::preview(store(), businessReportPaper(store(), report));
        } else {
            const QByteArray csv = businessReportCsv(report, store().settings()).toUtf8();
            const QString path = co_await FileDialogs::current().save(
                this, {tr("Spreadsheet"), {"csv"}}, QDir(ReportService::exportsDir()).filePath(reportFileName(report) + ".csv"));
            if (!path.isEmpty()) {
                co_await onWorker([path, csv] { writeFile(path, csv); });
                snack(page, {.text = tr("Saved {path}", {{"path", QDir::toNativeSeparators(path)}}), .stays = true});
                co_await deliverFiles({path});
            }
        }
    } catch (...) {
        snack(page, tr("Export failed: {error}", {{"error", friendlyError(std::current_exception())}}));
    }
}

}  // namespace ui
