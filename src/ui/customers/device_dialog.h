#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// The one form for a device. Both give the id of the device that was saved.
Task<std::optional<QString>> showNewDeviceDialog(Caller from, QString customerId = {});
Task<std::optional<QString>> showDeviceDialog(Caller from, QString deviceId);

}  // namespace ui
