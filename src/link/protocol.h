#pragma once
#include <chrono>

#include "util/date_time.h"

// What the main computer and its members agree on.

constexpr int kProtocol = 2;  ///< a PC that speaks an older one is told so
constexpr std::chrono::seconds kMostClockError{300};
/// How long a change waits for others that belong to it before it travels. People at two PCs should see the same.
constexpr std::chrono::milliseconds kLookAfter{50};

/// The time as messages carry it.
inline qint64 nowInMillis() { return DateTime::now().micros() / 1000; }
