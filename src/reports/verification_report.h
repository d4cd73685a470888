#pragma once
#include <QCoroTask>

#include "reports/finished_document.h"
#include "usb/device_report.h"

class AppStore;

/// What was read from a phone over USB, for whoever buys it or gets it back. `readBy` may be empty.
FinishedDocument verificationReport(const AppStore& store, const DeviceReport& report, const QString& readBy);
/// Saves it into the reports folder, and a picture of it. Returns the paths; throws FileError.
QCoro::Task<QStringList> saveVerificationReport(FinishedDocument document);
