#pragma once
#include "ui/kit/kit.h"

/// What replaces or removes all of the shop's data. A safety copy is kept each time.
namespace ui {

/// Asks for the backup when none is given.
Task<> restoreBackup(QWidget* from, QString file = {});
Task<> eraseAllData(QWidget* from);

}  // namespace ui
