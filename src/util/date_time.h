#pragma once
#include <QString>
#include <chrono>
#include <compare>
#include <optional>
#include <string_view>

/// A moment with microseconds, shown either in local time or in UTC. The shop's records are in local time, whatever
/// their file says.
///
/// QDateTime stops at milliseconds and is slow to compare; the data file needs
/// microseconds and holds hundreds of thousands of moments.
class DateTime {
public:
    using Duration = std::chrono::microseconds;

    /// The calendar parts of a moment, as a clock on the wall shows them.
    struct Parts {
        int year = 1970, month = 1, day = 1, hour = 0, minute = 0, second = 0, micros = 0;
    };

    DateTime() = default;  ///< the Unix epoch in local time
    static DateTime now();
    static DateTime local(int year, int month = 1, int day = 1, int hour = 0, int minute = 0, int second = 0, int micros = 0);
    static DateTime utc(int year, int month = 1, int day = 1, int hour = 0, int minute = 0, int second = 0, int micros = 0);
    static DateTime fromMicros(qint64 sinceEpoch, bool isUtc = false);
    /// Reads ISO-8601; a text with a zone offset gives UTC, one without is local.
    static std::optional<DateTime> parse(QStringView text);
    static std::optional<DateTime> parse(std::string_view utf8);

    QString toIso() const;  ///< "2026-12-31T09:05:00.000", microseconds only when there are any, "Z" for UTC
    /// Writes the same text to a buffer of at least IsoSize characters and returns its end.
    char* writeIso(char* to) const;
    static constexpr int IsoSize = 32;
    qint64 micros() const { return m_micros; }
    bool isUtc() const { return m_utc; }
    DateTime toLocal() const { return fromMicros(m_micros); }
    DateTime toUtc() const { return fromMicros(m_micros, true); }

    Parts parts() const;
    int year() const { return parts().year; }
    int month() const { return parts().month; }
    int day() const { return parts().day; }
    int hour() const { return parts().hour; }
    int minute() const { return parts().minute; }
    DateTime startOfDay() const;
    /// Midnight `days` calendar days later, whatever the clocks do in between.
    DateTime dayAfter(int days) const;

    DateTime operator+(Duration d) const { return fromMicros(m_micros + d.count(), m_utc); }
    DateTime operator-(Duration d) const { return fromMicros(m_micros - d.count(), m_utc); }
    Duration operator-(DateTime other) const { return Duration(m_micros - other.m_micros); }
    bool operator==(const DateTime& o) const { return m_micros == o.m_micros; }
    std::strong_ordering operator<=>(const DateTime& o) const { return m_micros <=> o.m_micros; }

private:
    qint64 m_micros = 0;
    bool m_utc = false;
};

// Deadlines and ages are counted in calendar days, whatever the time and the clocks' changes.

/// What is due or valid "until" a day holds up to this moment.
inline DateTime lastMomentOf(DateTime day) { return day.dayAfter(1) - DateTime::Duration(1); }
/// From yesterday evening to this morning it is one.
int daysBetween(DateTime from, DateTime to);
/// The same day in local time.
inline bool sameDay(DateTime a, DateTime b) { return a.toLocal().startOfDay() == b.toLocal().startOfDay(); }

/// Where "now" comes from. A test sets it; nullptr brings the real clock back.
void setClock(DateTime (*clock)());

/// Reads the computer's time zone anew. Offsets are remembered, so a change of
/// zone while the program runs is seen only after this.
void resetTimeZone();
