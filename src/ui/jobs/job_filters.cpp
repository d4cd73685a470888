#include "ui/jobs/job_filters.h"

#include "insights/attention.h"
#include "insights/today_jobs.h"
#include "ui/pages.h"
#include "ui/shared/shop.h"

namespace ui {
namespace {

bool isLate(const Job& job) { return job.isLate(); }
bool isMine(const Job& job) { return job.technician == store().actor(); }

struct Filter {
    const char* label;
    bool (*holds)(const Job&);
};
// In the order of JobFilter.
const Filter filters[] = {
    {TL_TEXT("Open{#jobs}"), [](const Job& job) { return isOpen(job.status); }},
    {TL_TEXT("Needs you now"), [](const Job& job) { return needsAttention(job, store().settings(), DateTime::now()); }},
    {TL_TEXT("Waiting for customer"), [](const Job& job) { return job.waitsForCustomer(); }},
    {TL_TEXT("Ready to collect"), [](const Job& job) { return job.status == JobStatus::ready; }},
    {TL_TEXT("Unpaid"), [](const Job& job) { return job.isUnpaid(store().settings()); }},
    {TL_TEXT("Closed{#jobs}"), [](const Job& job) { return !isOpen(job.status); }},
    {TL_TEXT("All"), [](const Job&) { return true; }},
};

/// Repairing is shown together with testing, as one stage of the work.
std::optional<JobSelection> stageNamed(const QString& name) {
    for (const JobStatus status : valuesOf<JobStatus>())
        if (nameOf(status) == name)
            return JobSelection{tr("Stage: {stage}", {{"stage", label(status)}}), [status](const Job& job) {
                                    return status == JobStatus::repairing ? job.isRepairing() : job.status == status;
                                }};
    return {};
}

}  // namespace

QString label(JobFilter filter) { return tr(filters[int(filter)].label); }
bool passes(const Job& job, JobFilter filter) { return filters[int(filter)].holds(job); }

JobsRequest readJobsRequest(const QString& text) {
    static const QHash<QString, JobFilter> byFilter{{"active", JobFilter::active},     {"ready", JobFilter::ready},
                                                    {"approval", JobFilter::approval}, {"unpaid", JobFilter::unpaid},
                                                    {"all", JobFilter::all},           {"attention", JobFilter::attention}};
    static const QHash<QString, Filter> bySelection{
        {"onthego", {TL_TEXT("Jobs on the go"), isOnTheGo}},
        {"mine", {TL_TEXT("My jobs"), [](const Job& job) { return isOnTheGo(job) && isMine(job); }}},
        {"late", {TL_TEXT("Late"), isLate}},
        {"late:mine", {TL_TEXT("My late"), [](const Job& job) { return isLate(job) && isMine(job); }}}};
    static const QHash<QString, JobsView> byView{{"schedule", JobsView::schedule}, {"board", JobsView::board}};

    if (const auto filter = byFilter.constFind(text); filter != byFilter.cend()) return {.filter = *filter};
    if (const auto view = byView.constFind(text); view != byView.cend()) return {.view = *view};
    if (const auto selection = bySelection.constFind(text); selection != bySelection.cend())
        return {.selection = JobSelection{tr(selection->label), selection->holds}};
    const QString stage = QStringLiteral("stage:");
    return {.selection = text.startsWith(stage) ? stageNamed(text.mid(stage.size())) : std::nullopt};
}

}  // namespace ui
