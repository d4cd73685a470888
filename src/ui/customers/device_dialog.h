#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// The one form for a device. Both give the id of the device that was saved.
Task<std::optional<QString>> showNewDeviceDialog(QWidget* from, QString customerId = {});
Task<std::optional<QString>> showDeviceDialog(QWidget* from, QString deviceId);

}  // namespace ui
