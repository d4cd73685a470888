#pragma once
#include <QString>
#include <string_view>

/// The nearest whole number, halves away from zero; out of range gives the nearest limit, NaN gives 0.
qint64 roundHalfAway(double x);
/// The same without rounding: towards zero.
qint64 toInt64(double x);
int toInt(double x);

/// Rounds to some decimals, halves away from zero. Amounts are shown and booked by this same rule,
/// so that 5.175 is 5.18 in both, though the nearest double lies a trifle below. What is not finite becomes 0.
double roundTo(double x, int decimals);
/// Money as the books keep it.
inline double round2(double x) { return roundTo(x, 2); }

/// The number with exactly so many decimals, rounded like roundTo: fixedText(2.5, 0) is "3".
QString fixedText(double x, int decimals);

/// The shortest text that reads back as the same number, always with a fraction
/// or an exponent: "5.0", "0.1", "1e+21", "1e-7".
QString realText(double x);
/// Writes that text to a buffer of at least RealSize characters and returns its end.
char* writeReal(char* to, double x);
constexpr int RealSize = 32;

/// Reads a number whole, blanks around it allowed; anything else, and what would not be finite, gives `fallback`.
double toReal(QStringView text, double fallback = 0);
double toReal(std::string_view text, double fallback = 0);
/// The same for a whole number: "4.2" is none.
qint64 toWhole(QStringView text, qint64 fallback = 0);
qint64 toWhole(std::string_view text, qint64 fallback = 0);

/// Whether people write a number so: "1.234,56", "1'234.5", ".5". Groups have three digits, in India those before the last one
/// two: "19,15,50" is none.
bool isWrittenNumber(const QString& text);

/// Whether the blank at this place stands between a number and its unit: "149 €", "99,95 kr.", "2 GB". No line ends there.
bool isBeforeUnit(const QString& text, qsizetype blank);

/// What is left of a text, such as a phone number, without all but 0 to 9.
QString digitsOf(QString text);
