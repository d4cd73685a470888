#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// Buys a device from its owner, who signs for it.
Task<> buyInDevice(QWidget* from);
Task<> sellUsedDevice(QWidget* from, QString usedDeviceId);

}  // namespace ui
