#pragma once
#include <QDateTime>
#include <chrono>

#include "util/date_time.h"

// What the main computer and its members agree on.

constexpr int kProtocol = 2;  ///< a PC that speaks an older one is told so
constexpr std::chrono::seconds kMostClockError{300};
/// How long a change waits for others that belong to it before it travels. People at two PCs should see the same.
constexpr std::chrono::milliseconds kLookAfter{50};

/// A main computer serves on the first free port from `serve` on, and is searched for on the other. Only shops that must not
/// meet on one machine, as those of two test programs, have others.
struct LinkPorts {
    int serve = 47800, search = 47810;
};
inline LinkPorts linkPorts;

/// Under this name a main computer greets another one of the same shop.
inline const QString kMainId = QStringLiteral("main");

/// The time as messages carry it.
inline qint64 nowInMillis() { return DateTime::now().micros() / 1000; }
