#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// Removes all of the shop's records. A safety copy is kept.
Task<> eraseAllData(Caller from);

}  // namespace ui
