#include "ui/jobs/job_filters.h"

#include "insights/attention.h"
#include "insights/today_jobs.h"
#include "ui/shared/shop.h"

namespace ui {
namespace {

bool isLate(const Job& job) { return job.isLate(); }
bool isMine(const Job& job) { return job.technician == store().actor(); }

struct Filter {
    const char* title;
    bool (*holds)(const Job&);
};

}  // namespace

std::optional<JobFilter> jobFilter(const QString& name) {
    static const QHash<QString, Filter> filters{
        {"active", {TL_TEXT("Open{#jobs}"), [](const Job& job) { return isOpen(job.status); }}},
        {"attention", {TL_TEXT("Needs you now"), [](const Job& job) { return needsAttention(job, store(), DateTime::now()); }}},
        {"approval", {TL_TEXT("Waiting for customer"), [](const Job& job) { return job.waitsForCustomer(); }}},
        {"ready", {TL_TEXT("Ready to collect"), [](const Job& job) { return job.status == JobStatus::ready; }}},
        {"unpaid", {TL_TEXT("Unpaid"), [](const Job& job) { return store().isUnpaid(job); }}},
        {"closed", {TL_TEXT("Closed{#jobs}"), [](const Job& job) { return !isOpen(job.status); }}},
        {"all", {TL_TEXT("All"), [](const Job&) { return true; }}},
        {"onthego", {TL_TEXT("Jobs on the go"), isOnTheGo}},
        {"mine", {TL_TEXT("My jobs"), [](const Job& job) { return isOnTheGo(job) && isMine(job); }}},
        {"late", {TL_TEXT("Late"), isLate}},
        {"late:mine", {TL_TEXT("My late"), [](const Job& job) { return isLate(job) && isMine(job); }}}};
    if (const auto filter = filters.constFind(name); filter != filters.cend()) return JobFilter{tr(filter->title), filter->holds};

    // Repairing is shown together with testing, as one stage of the work.
    for (const JobStatus status : valuesOf<JobStatus>())
        if (name == "stage:" + nameOf(status))
            return JobFilter{tr("Stage: {stage}", {{"stage", label(status)}}), [status](const Job& job) {
                                 return status == JobStatus::repairing ? job.isRepairing() : job.status == status;
                             }};
    return {};
}

}  // namespace ui
