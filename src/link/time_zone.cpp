#include "link/time_zone.h"

#include <QTimeZone>

#include "util/date_time.h"

int zoneOffset() {
    const DateTime now = DateTime::now();
    const DateTime::Parts shown = now.parts();
    const DateTime inUtc =
        DateTime::utc(shown.year, shown.month, shown.day, shown.hour, shown.minute, shown.second, shown.micros);
    return int(std::chrono::duration_cast<std::chrono::minutes>(inUtc - now).count());
}

bool zoneChanged() {
    static const QByteArray first = QTimeZone::systemTimeZoneId();
    const QByteArray set = QTimeZone::systemTimeZoneId();
    if (set == first) return false;
    const QTimeZone zone(set);
    return zone.isValid() && zone.offsetFromUtc(QDateTime::currentDateTimeUtc()) / 60 != zoneOffset();
}
