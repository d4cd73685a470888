#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// Who may be chosen for a job: the shop's technicians, and `current` even if they have left.
Options<QString> technicianOptions(const QString& current);

}  // namespace ui
