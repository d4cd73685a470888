#pragma once
#include "link/shop_link.h"
#include "ui/kit/kit.h"

/// What the owner decides when the shop's main computer is lost, or when there are two.
namespace ui {

Task<> askWithoutMain(Caller from);  ///< a member whose main computer will not come back
Task<> askAboutLost(Caller from);    ///< what the main computer lost and this member has
Task<> askToBringBack(Caller from);  ///< all that this main computer lost
Task<> askWhichMain(Caller from);    ///< of two that met

/// A button for each of these questions that this PC's place in the network asks. `opens` makes its action.
Views successionButtons(const LinkView& view, const std::function<Action(Task<> (*question)(Caller))>& opens);

}  // namespace ui
