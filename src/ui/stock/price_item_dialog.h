#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// Edits this item of the price list, or makes a new one; gives the id of what was saved.
/// Who opens it asks for the right to change prices.
Task<std::optional<QString>> showPriceItemDialog(QWidget* from, QString itemId = {});

}  // namespace ui
