#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// Buys a device from its owner, who signs for it.
Task<> buyInDevice(Caller from);
Task<> sellUsedDevice(Caller from, QString usedDeviceId);

}  // namespace ui
