#pragma once
#include "models/used_device.h"
#include "ui/kit/kit.h"

namespace ui {

/// Who sold a used device to the shop, with what proves it.
View sellerOf(const UsedDevice& bought);

}  // namespace ui
