#pragma once
#include "models/enums.h"
#include "ui/kit/kit.h"

namespace ui {

/// The result of a check, chosen from pass, warn, fail and not tested.
struct StatusToggle {
    CheckStatus status = CheckStatus::notTested;
    Handler<CheckStatus> onChanged;
    static int breadth();  ///< of its choices side by side
    UI_ELEMENT(WrapWidget)
};

}  // namespace ui
