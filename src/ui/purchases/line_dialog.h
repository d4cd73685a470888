#pragma once
#include "models/job_parts.h"
#include "ui/kit/kit.h"

namespace ui {

/// A new line of a purchase, or the edited copy of `existing`; none when dismissed.
Task<std::optional<LineItem>> showPurchaseLineDialog(Caller from, bool includesTax, std::optional<LineItem> existing = {});

}  // namespace ui
