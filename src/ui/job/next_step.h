#pragma once
#include "models/job.h"
#include "ui/kit/kit.h"

namespace ui {

/// The strip at the bottom of the job page: what comes next, with the buttons that do it.
/// Nothing for a job that is collected or cancelled.
View nextStepBar(QWidget* page, const Job& job);

/// How far the job has come, in five steps.
View jobSteps(const QWidget* page, const Job& job);

}  // namespace ui
