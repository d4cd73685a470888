#pragma once
#include "models/job_parts.h"

/// The untested checks that a new job of this device type starts with. Jobs share their memory until somebody answers.
/// Their texts are English source texts, translated where they are shown.
const QList<CheckResult>& checklistFor(DeviceType type);

/// The same list with the answers that `checks` has for it. What a scan found stands before it, all else behind.
QList<CheckResult> onChecklist(QList<CheckResult> checks, DeviceType type);

/// A job's checks without those that nobody answered: onChecklist(answers, list) has them all again.
struct ShortChecks {
    QList<CheckResult> answers;
    DeviceType list{};
};
/// None when that would not give the very same checks.
std::optional<ShortChecks> withoutUntested(const QList<CheckResult>& checks);
