#include "models/reading_value.h"

#include <cmath>

#include "util/numbers.h"

namespace {
constexpr double kVoltsBelow = 3;  // a diode drops less than this in volts, and more in millivolts
}

QString diodeMillivolts(const QString& text) {
    QString number = text.trimmed();
    number.replace(',', '.');
    if (!number.contains('.')) return number;
    const double value = toReal(number, NAN);
    // What is no number (NaN) is not below anything either.
    return std::abs(value) < kVoltsBelow ? storedDiode(value * 1000) : text.trimmed();
}

QString storedDiode(double millivolts) {
    return std::abs(millivolts) < kVoltsBelow ? QString::number(roundHalfAway(millivolts)) : plainNumber(millivolts);
}

QString plainNumber(double value) {
    if (value == 0) return "0";
    const double rounded = toReal(QString::number(value, 'e', 8));
    QString text = realText(rounded);
    if (text.contains('e')) text = QString::number(rounded, 'f', 12);
    if (!text.contains('.')) return text;
    while (text.endsWith('0')) text.chop(1);
    if (text.endsWith('.')) text.chop(1);
    return text;
}
