#pragma once
#include "models/job.h"
#include "ui/kit/kit.h"

namespace ui {

/// The summary of a job beside the list: who, what, where it stands and what is owed.
View jobDetails(QWidget* page, const Job& job, Action onClose);

/// How long a job is late: "30 min", "5 h 12 min", "3 days".
QString lateBy(DateTime::Duration late);

}  // namespace ui
