#pragma once
#include "models/job.h"

namespace ui {

/// A list that the Jobs page can show.
struct JobFilter {
    QString title;
    std::function<bool(const Job&)> holds;
};

/// The lists that it always offers. Other screens may ask for these and for others, such as "late" or "stage:ready", by
/// their names in jobFilterRequest().
const QStringList usualFilters{"active", "attention", "approval", "ready", "unpaid", "closed", "all"};
/// None where there is no list with this name.
std::optional<JobFilter> jobFilter(const QString& name);

}  // namespace ui
