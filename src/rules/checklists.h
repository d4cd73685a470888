#pragma once
#include "models/job_parts.h"

/// The untested checks that a new job of this device type starts with.
/// Their texts are English source texts, translated where they are shown.
QList<CheckResult> checklistFor(DeviceType type);
