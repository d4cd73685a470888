#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// Tells that the data file cannot be read, before the first set-up looks as if there had never been a shop.
/// Ends when the shop is there again, or the user goes on with a new one.
Task<> showUnreadableData(Caller from);

}  // namespace ui
