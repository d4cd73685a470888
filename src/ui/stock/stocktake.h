#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// Counts what is on the shelves, by hand or with a scanner, and corrects the stock in one step.
Task<> showStocktake(Caller from);

}  // namespace ui
