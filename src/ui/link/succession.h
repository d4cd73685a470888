#pragma once
#include "ui/kit/kit.h"

/// What the owner decides when the shop's main computer is lost, or when there are two.
namespace ui {

Task<> askWithoutMain(Caller from);  ///< a member whose main computer will not come back
Task<> askAboutLost(Caller from);    ///< what the main computer lost and this member has
Task<> askWhichMain(Caller from);    ///< of two that met

}  // namespace ui
