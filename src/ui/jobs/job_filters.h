#pragma once
#include "models/job.h"

/// What the Jobs page can be asked to show.
namespace ui {

enum class JobFilter { active, attention, approval, ready, unpaid, closed, all };
constexpr JobFilter jobFilters[] = {JobFilter::active, JobFilter::attention, JobFilter::approval, JobFilter::ready,
                                    JobFilter::unpaid, JobFilter::closed,    JobFilter::all};
QString label(JobFilter filter);
bool passes(const Job& job, JobFilter filter);

enum class JobsView { list, board, schedule };

/// A list that another screen asked for, beside the fixed filters.
struct JobSelection {
    QString title;
    std::function<bool(const Job&)> holds;
};

/// What a text in jobFilterRequest() stands for: at most one of these.
struct JobsRequest {
    std::optional<JobFilter> filter = {};
    std::optional<JobSelection> selection = {};
    std::optional<JobsView> view = {};
};
JobsRequest readJobsRequest(const QString& text);

}  // namespace ui
