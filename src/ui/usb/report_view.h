#pragma once
#include "ui/kit/kit.h"
#include "usb/device_report.h"

namespace ui {

using EditRow = std::function<void(const ReportRow&)>;
/// What a phone told, section by section. A click on a part that the technician confirms goes to `onEdit`.
View reportView(const DeviceReport& report, const EditRow& onEdit);

}  // namespace ui
