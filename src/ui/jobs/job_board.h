#pragma once
#include "models/job.h"
#include "ui/kit/kit.h"

namespace ui {

/// Open jobs in columns by status; a card dragged to another column changes its job's status.
View jobBoard(QWidget* page, const QList<const Job*>& shown);

}  // namespace ui
