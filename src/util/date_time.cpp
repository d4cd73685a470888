#include "util/date_time.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <ctime>

using namespace std::chrono;

namespace {

constexpr qint64 kMicros = 1'000'000;
constexpr qint64 kDaySeconds = 86'400;

qint64 floorDiv(qint64 a, qint64 b) { return a / b - (a % b < 0); }

/// Days since the epoch; months and days beyond their range run on into the next.
qint64 dayNumber(int y, int m, int d) {
    const qint64 months = qint64(m) - 1;
    const qint64 y1 = std::clamp<qint64>(y + floorDiv(months, 12), int(year::min()), int(year::max()));
    const unsigned m1 = unsigned(months - floorDiv(months, 12) * 12) + 1;
    return sys_days(year(int(y1)) / month(m1) / 1).time_since_epoch().count() + qint64(d) - 1;
}

/// The last day that the calendar knows; the file of a shop may ask for a later one.
constexpr qint64 kLastDay = sys_days(year::max() / December / 31).time_since_epoch().count();

qint64 secondsOf(int y, int mo, int d, int h, int mi, int s) {
    return dayNumber(y, mo, d) * kDaySeconds + qint64(h) * 3600 + qint64(mi) * 60 + s;
}

/// Seconds that local time is ahead of UTC, as the system says.
int systemOffset(qint64 utc) {
    const std::time_t at = std::time_t(utc);
    std::tm tm{};
#ifdef _WIN32
    // The C library there knows no time before 1970.
    const std::time_t known = std::max<std::time_t>(at, kDaySeconds);
    if (localtime_s(&tm, &known) != 0) return 0;
#else
    const std::time_t known = at;
    if (!localtime_r(&known, &tm)) return 0;
#endif
    return int(secondsOf(tm.tm_year + 1900, tm.tm_mon + 1, tm.tm_mday, tm.tm_hour, tm.tm_min, tm.tm_sec) - known);
}

/// One entry a day from 1970 to 2100. Asking the system takes a lock and far too
/// long for the half million moments of a large data file.
/// An entry is 0 while unknown, kChanging on a day when the clocks change, else kKnown + the offset.
constexpr qint64 kCachedDays = 47'482;
constexpr int kChanging = 1, kKnown = 1 << 20;
std::array<std::atomic<int>, kCachedDays> offsetOfDay;

int zoneOffset(qint64 utc) {
    const qint64 day = floorDiv(utc, kDaySeconds);
    if (day < 0 || day >= kCachedDays) return systemOffset(utc);
    std::atomic<int>& entry = offsetOfDay[size_t(day)];
    int known = entry.load(std::memory_order_relaxed);
    if (known == 0) {
        const int first = systemOffset(day * kDaySeconds), last = systemOffset((day + 1) * kDaySeconds - 1);
        known = first == last ? kKnown + first : kChanging;
        entry.store(known, std::memory_order_relaxed);
    }
    return known == kChanging ? systemOffset(utc) : known - kKnown;
}

/// The moment at which clocks on the wall show `wall`: the first of two when they
/// are put back, and as much later as they skip when they are put forward.
qint64 utcFromWall(qint64 wall) {
    const int before = zoneOffset(wall - kDaySeconds), after = zoneOffset(wall + kDaySeconds);
    if (before == after || zoneOffset(wall - before) == before) return wall - before;
    return zoneOffset(wall - after) == after ? wall - after : wall - before;
}

DateTime fromWall(qint64 seconds, int micros, bool utc) {
    return DateTime::fromMicros((utc ? seconds : utcFromWall(seconds)) * kMicros + micros, utc);
}

template <int width>
char* writeDigits(char* to, int n) {
    for (int i = width - 1; i >= 0; --i, n /= 10) to[i] = char('0' + n % 10);
    return to + width;
}

/// Takes a text apart from the left; every step that does not fit leaves it in place.
template <class Char>
struct Scanner {
    const Char* at;
    const Char* end;

    bool atDigit() const { return at != end && *at >= '0' && *at <= '9'; }
    bool take(char c) {
        if (at == end || *at != Char(c)) return false;
        ++at;
        return true;
    }
    void skipBlanks() {
        while (at != end && (*at == ' ' || (*at >= '\t' && *at <= '\r'))) ++at;
    }
    /// Exactly two digits with a value up to `max`.
    bool two(int& value, int max) {
        if (end - at < 2) return false;
        const unsigned tens = unsigned(at[0]) - '0', ones = unsigned(at[1]) - '0';
        if (tens > 9 || ones > 9) return false;
        at += 2;
        value = int(tens * 10 + ones);
        return value <= max;
    }
    int count() const {
        const Char* p = at;
        while (p != end && *p >= '0' && *p <= '9') ++p;
        return int(p - at);
    }
    int digits(int n) {
        int value = 0;
        while (n-- > 0) value = value * 10 + int(*at++ - '0');
        return value;
    }
};

template <class Char>
bool scanDate(Scanner<Char>& in, int& year, int& month, int& day) {
    const bool negative = in.take('-');
    const bool isSigned = negative || in.take('+');
    const int run = in.count();
    // "20261231" has no marks, so only a signed year may be longer than four digits there.
    const int yearDigits = run == 8 && !isSigned ? 4 : run >= 8 ? run - 4 : run;
    if (yearDigits < 4 || yearDigits > 6) return false;
    year = in.digits(yearDigits) * (negative ? -1 : 1);
    if (std::abs(year) > int(year::max())) return false;
    in.take('-');
    if (!in.two(month, 12)) return false;
    in.take('-');
    return in.two(day, 31) && month > 0 && day > 0;
}

template <class Char>
bool scanTime(Scanner<Char>& in, int& hour, int& minute, int& second, int& micros) {
    if (!in.two(hour, 24)) return false;
    if (!in.take(':') && !in.atDigit()) return true;
    if (!in.two(minute, 59)) return false;
    if (!in.take(':') && !in.atDigit()) return true;
    if (!in.two(second, 60)) return false;
    if (!in.take('.') && !in.take(',')) return true;
    if (!in.atDigit()) return false;
    for (int unit = 100'000; in.atDigit(); unit /= 10) micros += int(*in.at++ - '0') * unit;
    return true;
}

/// Reads "Z", "+02", "+0200" or "+02:00"; true with `hasZone` unset when nothing stands there.
template <class Char>
bool scanZone(Scanner<Char>& in, bool& hasZone, int& offset) {
    in.skipBlanks();
    if (in.at == in.end) return true;
    hasZone = true;
    if (in.take('Z') || in.take('z')) return true;
    const bool negative = in.take('-');
    int hours = 0, minutes = 0;
    if ((!negative && !in.take('+')) || !in.two(hours, 99)) return false;
    if ((in.take(':') || in.atDigit()) && !in.two(minutes, 59)) return false;
    offset = (hours * 3600 + minutes * 60) * (negative ? -1 : 1);
    return true;
}

template <class Char>
std::optional<DateTime> parseIso(const Char* from, const Char* to) {
    Scanner<Char> in{from, to};
    DateTime::Parts p;
    int offset = 0;
    bool hasZone = false;
    in.skipBlanks();
    if (!scanDate(in, p.year, p.month, p.day)) return {};
    if (in.take('T') || in.take('t') || (in.take(' ') && in.atDigit())) {
        if (!scanTime(in, p.hour, p.minute, p.second, p.micros) || !scanZone(in, hasZone, offset)) return {};
    }
    in.skipBlanks();
    if (in.at != in.end) return {};
    return fromWall(secondsOf(p.year, p.month, p.day, p.hour, p.minute, p.second) - offset, p.micros, hasZone);
}

DateTime systemClock() {
    return DateTime::fromMicros(duration_cast<microseconds>(system_clock::now().time_since_epoch()).count());
}

std::atomic<DateTime (*)()> currentClock = systemClock;

}  // namespace

void setClock(DateTime (*clock)()) { currentClock = clock ? clock : systemClock; }

void resetTimeZone() {
#ifdef _WIN32
    _tzset();
#else
    tzset();
#endif
    for (std::atomic<int>& entry : offsetOfDay) entry.store(0, std::memory_order_relaxed);
}

DateTime DateTime::now() { return currentClock.load()().toLocal(); }

DateTime DateTime::local(int year, int month, int day, int hour, int minute, int second, int micros) {
    return fromWall(secondsOf(year, month, day, hour, minute, second), micros, false);
}

DateTime DateTime::utc(int year, int month, int day, int hour, int minute, int second, int micros) {
    return fromWall(secondsOf(year, month, day, hour, minute, second), micros, true);
}

DateTime DateTime::fromMicros(qint64 sinceEpoch, bool isUtc) {
    DateTime result;
    result.m_micros = sinceEpoch;
    result.m_utc = isUtc;
    return result;
}

std::optional<DateTime> DateTime::parse(QStringView text) { return parseIso(text.utf16(), text.utf16() + text.size()); }
std::optional<DateTime> DateTime::parse(std::string_view utf8) { return parseIso(utf8.data(), utf8.data() + utf8.size()); }

DateTime::Parts DateTime::parts() const {
    const qint64 utc = floorDiv(m_micros, kMicros);
    const qint64 wall = m_utc ? utc : utc + zoneOffset(utc);
    const qint64 day = floorDiv(wall, kDaySeconds);
    const year_month_day date{sys_days(std::chrono::days(day))};
    const int time = int(wall - day * kDaySeconds);
    return {int(date.year()), int(unsigned(date.month())),  int(unsigned(date.day())), time / 3600, time / 60 % 60,
            time % 60,        int(m_micros - utc * kMicros)};
}

char* DateTime::writeIso(char* to) const {
    const Parts p = parts();
    if (p.year >= 0 && p.year <= 9999) {
        to = writeDigits<4>(to, p.year);
    } else {
        *to++ = p.year < 0 ? '-' : '+';
        to = writeDigits<6>(to, std::abs(p.year));
    }
    *to++ = '-';
    to = writeDigits<2>(to, p.month);
    *to++ = '-';
    to = writeDigits<2>(to, p.day);
    *to++ = 'T';
    to = writeDigits<2>(to, p.hour);
    *to++ = ':';
    to = writeDigits<2>(to, p.minute);
    *to++ = ':';
    to = writeDigits<2>(to, p.second);
    *to++ = '.';
    to = p.micros % 1000 ? writeDigits<6>(to, p.micros) : writeDigits<3>(to, p.micros / 1000);
    if (m_utc) *to++ = 'Z';
    return to;
}

QString DateTime::toIso() const {
    char text[IsoSize];
    return QString::fromLatin1(text, writeIso(text) - text);
}

DateTime DateTime::startOfDay() const { return dayAfter(0); }

DateTime DateTime::dayAfter(int days) const {
    const Parts p = parts();
    const qint64 day = std::clamp(dayNumber(p.year, p.month, p.day) + days, -kLastDay, kLastDay);
    return fromWall(day * kDaySeconds, 0, m_utc);
}

int daysBetween(DateTime from, DateTime to) {
    const DateTime::Parts first = from.parts(), last = to.parts();
    return int(dayNumber(last.year, last.month, last.day) - dayNumber(first.year, first.month, first.day));
}
