#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// An invoice to a company names its address: asks for one that is missing. False when the user thought better of it.
Task<bool> askForAddress(Caller from, QString customerId);

}  // namespace ui
