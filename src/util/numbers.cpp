#include "util/numbers.h"

#include <QRegularExpression>
#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>

namespace {

constexpr double kPowers[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
constexpr int kMostDecimals = int(std::size(kPowers)) - 1;

/// |x| × 10^decimals rounded to a whole number, halves up; below zero when x is too large to have a fraction there.
double scaledWhole(double x, int decimals) {
    const double product = std::abs(x) * kPowers[decimals];
    if (product >= 0x1p52) return -1;
    // 10.02 and a quarter of it are 12.525, which as a sum of doubles is a trifle less: still a half. What is left of larger
    // amounts carries their trifles.
    const double whole = std::floor(product), trifle = std::clamp(product * 0x1p-50, 1e-9, 1e-6);
    return product - whole >= 0.5 - trifle ? whole + 1 : whole;
}

template <class Int>
Int clampedTo(double x) {
    if (std::isnan(x)) return 0;
    if (x >= -double(std::numeric_limits<Int>::min())) return std::numeric_limits<Int>::max();
    if (x <= double(std::numeric_limits<Int>::min())) return std::numeric_limits<Int>::min();
    return Int(x);
}

std::string_view trimmed(std::string_view text) {
    constexpr std::string_view blanks = " \t\n\v\f\r";
    const size_t first = text.find_first_not_of(blanks);
    if (first == text.npos) return {};
    return text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

/// Numbers are ASCII; any other character makes the text unreadable, as it should.
template <class Number>
Number read(std::string_view text, Number fallback) {
    text = trimmed(text);
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    Number value{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size()) return fallback;
    if constexpr (std::is_floating_point_v<Number>)
        if (!std::isfinite(value)) return fallback;
    return value;
}

}  // namespace

qint64 roundHalfAway(double x) { return clampedTo<qint64>(std::round(x)); }
qint64 toInt64(double x) { return clampedTo<qint64>(x); }
int toInt(double x) { return clampedTo<int>(x); }

double roundTo(double x, int decimals) {
    if (!std::isfinite(x)) return 0;
    decimals = std::clamp(decimals, 0, kMostDecimals);
    const double whole = scaledWhole(x, decimals);
    if (whole < 0) return x;
    return x < 0 && whole > 0 ? -whole / kPowers[decimals] : whole / kPowers[decimals];
}

QString fixedText(double x, int decimals) {
    if (!std::isfinite(x)) x = 0;
    decimals = std::clamp(decimals, 0, kMostDecimals);
    const double whole = scaledWhole(x, decimals);
    if (whole < 0) return QString::number(x, 'f', decimals);
    QString text = QString::number(qint64(whole)).rightJustified(decimals + 1, u'0');
    if (decimals > 0) text.insert(text.size() - decimals, u'.');
    return std::signbit(x) && whole > 0 ? u'-' + text : text;
}

char* writeReal(char* to, double x) {
    if (!std::isfinite(x)) x = 0;
    if (std::abs(x) < 0x1p53 && x == std::trunc(x)) {
        if (std::signbit(x)) *to++ = '-';
        to = std::to_chars(to, to + RealSize - 3, qint64(std::abs(x))).ptr;
        *to++ = '.';
        *to++ = '0';
        return to;
    }
    if (x < 0) *to++ = '-';

    // "d.ddde±xx" gives the shortest digits and where the point belongs.
    char buffer[RealSize];
    const char* end = std::to_chars(buffer, buffer + sizeof buffer, std::abs(x), std::chars_format::scientific).ptr;
    const char* mark = std::find(static_cast<const char*>(buffer), end, 'e');
    int exponent = 0;
    std::from_chars(mark + (mark[1] == '+' ? 2 : 1), end, exponent);
    if (mark - buffer > 1) std::memmove(buffer + 1, buffer + 2, size_t(mark - buffer - 2));
    const int digits = mark - buffer > 1 ? int(mark - buffer) - 1 : 1;
    const int point = exponent + 1;  // digits before the decimal point

    const auto put = [&](const char* from, int n) { to = std::copy_n(from, n, to); };
    const auto zeros = [&](int n) { to = std::fill_n(to, n, '0'); };
    if (point > 21 || point < -5) {
        put(buffer, 1);
        if (digits > 1) {
            *to++ = '.';
            put(buffer + 1, digits - 1);
        }
        *to++ = 'e';
        if (exponent > 0) *to++ = '+';
        return std::to_chars(to, to + 4, exponent).ptr;
    }
    if (point <= 0) {
        put("0.", 2);
        zeros(-point);
        put(buffer, digits);
    } else if (point < digits) {
        put(buffer, point);
        *to++ = '.';
        put(buffer + point, digits - point);
    } else {
        put(buffer, digits);
        zeros(point - digits);
        put(".0", 2);
    }
    return to;
}

QString realText(double x) {
    char text[RealSize];
    return QString::fromLatin1(text, writeReal(text, x) - text);
}

double toReal(std::string_view text, double fallback) { return read(text, fallback); }
double toReal(QStringView text, double fallback) { return read(std::string_view(text.toUtf8().trimmed()), fallback); }
qint64 toWhole(std::string_view text, qint64 fallback) { return read(text, fallback); }
qint64 toWhole(QStringView text, qint64 fallback) { return read(std::string_view(text.toUtf8().trimmed()), fallback); }

bool isWrittenNumber(const QString& text) {
    static const QRegularExpression form(
        "\\A[-+]?(?=.*\\d)(?:"
        "\\d{1,3}([.,'\u2019\\p{Z}])\\d{3}(?:\\1\\d{3})*(?:(?!\\1)[.,]\\d*)?|"
        "\\d{1,2}(?:,\\d\\d)+,\\d{3}(?:\\.\\d*)?|"
        "\\d*[.,]?\\d*)\\z");
    return form.match(text.trimmed()).hasMatch();
}

bool isBeforeUnit(const QString& text, qsizetype blank) {
    constexpr qsizetype longest = 3;
    if (blank < 1 || text[blank] != u' ' || !text[blank - 1].isDigit() || blank + 1 == text.size()) return false;
    if (text[blank + 1].category() == QChar::Symbol_Currency) return true;
    qsizetype end = blank + 1;
    while (end < text.size() && text[end].isLetter()) ++end;
    return end > blank + 1 && end - blank - 1 <= longest;
}

QString digitsOf(QString text) {
    return text.removeIf([](QChar c) { return c < u'0' || c > u'9'; });
}
