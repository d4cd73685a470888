#pragma once
#include "link/message.h"

/// A member that isn't connected to the main computer.
struct ApartPc {
    QString name;
    std::optional<DateTime> closedAt;  ///< with nothing left to send; none while it may have more

    bool operator==(const ApartPc&) const = default;
};

/// Those that may have something of this day which nobody else knows, by name. One that was closed may have worked alone on
/// the days after.
QStringList apartOn(DateTime day, const QList<ApartPc>& pcs);

/// As the main computer tells it. Under `names` earlier versions look for those that weren't closed.
void writeApart(JsonWriter& json, const char* names, const QList<ApartPc>& pcs);
QList<ApartPc> apartIn(const Message& message, const char* names);
