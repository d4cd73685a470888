#pragma once
#include "models/job.h"
#include "ui/kit/kit.h"

namespace ui {

/// Open jobs by the day that was promised to the customer.
View jobSchedule(QWidget* page, const QList<const Job*>& shown);

}  // namespace ui
