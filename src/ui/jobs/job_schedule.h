#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// Open jobs by the day that was promised to the customer.
View jobSchedule(QWidget* page, const QStringList& jobIds);

}  // namespace ui
