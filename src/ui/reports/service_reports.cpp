// The jobs for which a service report can be printed or shared.
#include "models/format.h"
#include "reports/job_documents.h"
#include "reports/report_service.h"
#include "rules/health_score.h"
#include "ui/pages.h"
#include "ui/reports/panels.h"
#include "ui/reports/reports_page.h"
#include "ui/shared/common.h"
#include "ui/shared/main_computer.h"
#include "ui/shared/papers.h"
#include "ui/shared/row_of.h"
#include "ui/shared/score_ring.h"

namespace ui {

View ReportsPage::serviceReports() {
    const QStringList& jobs = m_figures->standing().reportedJobs;
    const View title = SectionTitle{tr("Service reports")}.pad(0, 8, 0, 0);
    if (jobs.isEmpty())
        return Views{title, EmptyState{"description", tr("No reports yet"),
                                       tr("A report becomes available as soon as a job has test results or parts and labour.")}};
    const auto row = rowOf(&AppStore::jobs, [this](const Job& job) { return reportRow(job); });
    return Views{title, lazyRows(jobs.mid(0, ListedReports), row),
                 when(jobs.size() > ListedReports, [] { return dim(tr("Showing the latest 50. Open older ones from Jobs.")); })};
}

View ReportsPage::reportRow(const Job& job) {
    const Device* device = store().device(job.deviceId);
    const Customer* customer = store().customer(job.customerId);
    const QString title = job.number + " · " + (device ? device->title() : tr("Device"));
    const QStringList details{customer ? customer->name : tr("Customer"), label(job.status),
                              fmtMoney(job.totals(store().settings()).gross)};
    const auto button = [&](const QString& icon, const QString& text, bool prints) {
        return IconButton{icon, text, [this, id = job.id, prints] { return giveOut(id, prints); }};
    };
    const View texts =
        Column{{oneLine(title, type::label.bold()), oneLine(details.join(" · "), type::small, color::dim)}, 2}.expand();
    return Panel{Row{{scoreRing(HealthScore::evaluate(job.checks).score, 38), texts, button("print", tr("Preview / print"), true),
                      button("share", tr("Share"), false)},
                     12},
                 {16, 12, 12, 12},
                 [this, id = job.id] { return openJob(this, id); },
                 title};
}

Task<> ReportsPage::giveOut(QString jobId, bool prints) {
    const Alive here(this);
    const Caller page(this);
    try {
        const std::optional<Job> job = co_await jobWithRealInvoice(this, jobId);
        if (job && here) {
            const FinishedDocument document = JobDoc(JobDoc::report).finish(store(), *job);
            if (prints)
                co_await ReportService::preview(store(), document);
            else
                co_await shareDocument(this, document);
        }
    } catch (...) {
        snack(page, tr("Report failed: {error}", {{"error", friendlyError(std::current_exception())}}));
    }
}

}  // namespace ui
