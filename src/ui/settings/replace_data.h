#pragma once
#include "ui/kit/kit.h"

/// What replaces or removes all of the shop's data. A safety copy is kept each time.
namespace ui {

/// Asks for the backup when none is given.
Task<> restoreBackup(Caller from, QString file = {});
Task<> eraseAllData(Caller from);

}  // namespace ui
