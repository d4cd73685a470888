#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// Adds a stretch of work by hand, or changes or deletes the one with this id.
Task<> showTimeEntryDialog(Caller from, QString entryId = {});

}  // namespace ui
