#pragma once
#include <QCoroTask>

#include "models/job_parts.h"

/// Checks the PC on which the program runs.
class DiagnosticsEngine {
public:
    /// Takes up to some minutes. Throws ShopError.
    static QCoro::Task<ScanResult> scanThisDevice();
    /// "Windows" or "Linux".
    static QString platform();
    /// The system that such a scan can describe.
    static DeviceOs hostOs();
};
