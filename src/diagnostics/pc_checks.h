#pragma once
#include <boost/json.hpp>

#include "models/job_parts.h"

/// What a PC's facts mean for its repair. What is missing is not judged.
QList<CheckResult> pcChecks(const boost::json::object& facts, DateTime now = DateTime::now());
/// What identifies the PC, for its record.
OrderedMap<QString> pcProfile(const boost::json::object& facts);
/// A check that the program made by itself. What only informs has no weight.
CheckResult automatedCheck(const QString& key, const QString& category, const QString& label, CheckStatus status,
                           const QString& detail, int weight = 2);
