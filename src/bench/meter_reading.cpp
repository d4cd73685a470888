/*
 * Converts readings to base units and display text, and decides when a run of them is steady. The
 * number of decimals links the two: display() formats with it, and close() takes its tolerance
 * from it. StableReading keeps only the first reading of a run and replaces it when the mode, unit
 * or value changes.
 */
#include "bench/meter_reading.h"

#include <cmath>

#include "l10n/l10n.h"
#include "util/numbers.h"

std::span<const EnumText> textsOf(MeterMode) {
    using L = QLatin1String;
    static constexpr EnumText texts[] = {{L("dcVolts"), TL_TEXT("V DC")},
                                         {L("acVolts"), TL_TEXT("V AC")},
                                         {L("ohms"), "Ω"},
                                         {L("continuity"), TL_TEXT("Continuity")},
                                         {L("diode"), TL_TEXT("Diode")},
                                         {L("capacitance"), TL_TEXT("Capacitance")},
                                         {L("frequency"), "Hz"},
                                         {L("dcAmps"), TL_TEXT("A DC")},
                                         {L("acAmps"), TL_TEXT("A AC")},
                                         {L("temperature"), TL_TEXT("Temperature")},
                                         {L("other")}};
    return texts;
}

double unitFactor(const QString& unit) {
    static const QHash<QChar, double> prefixes{{'p', 1e-12}, {'n', 1e-9}, {u'µ', 1e-6}, {'u', 1e-6},
                                               {'m', 1e-3},  {'k', 1e3},  {'M', 1e6},   {'G', 1e9}};
    static const QStringList bases{"Ω", "Hz", "V", "F", "A"};
    // A prefix counts only before a listed base: "mV" gives 1e-3, but "V", "Hz" and "°C" give 1.
    // An empty unit fails the first test, so unit[0] is not reached.
    return bases.contains(unit.mid(1)) ? prefixes.value(unit[0], 1) : 1;
}

std::optional<double> MeterReading::si() const {
    if (overload || !value) return {};
    return *value * unitFactor(unit);
}

int MeterReading::shownDecimals() const {
    constexpr int most = 6;
    if (decimals || !value) return decimals.value_or(0);
    const QString text = realText(*value);
    const QString fraction = text.mid(text.indexOf('.') + 1);
    return text.contains('e') ? most : fraction == u"0" ? 0 : qMin(int(fraction.size()), most);
}

QString MeterReading::display() const {
    const QString shown = overload || !value ? QStringLiteral("OL") : fixedText(*value, shownDecimals());
    return unit.isEmpty() ? shown : shown + ' ' + unit;
}

bool StableReading::close(const MeterReading& a, const MeterReading& b) {
    const double step = std::pow(10, -qMax(a.shownDecimals(), b.shownDecimals()));
    // The finer of the two readings sets the step. A missing number becomes NaN, which compares as
    // false, so it is close to nothing.
    return std::abs(a.value.value_or(NAN) - b.value.value_or(NAN)) <= step * 1.0001;  // 1.235 - 1.234 is a trifle more
}

bool StableReading::add(const MeterReading& reading) {
    if (reading.overload || !reading.value) {
        reset();
        return false;
    }
    const bool goesOn = m_first && m_first->mode == reading.mode && m_first->unit == reading.unit && close(*m_first, reading);
    if (!goesOn) m_first = reading;
    // The reading that begins a run returns false. If it came at 0 ms, close ones at 250 and 500
    // ms return false and true.
    return goesOn && reading.time - m_first->time >= settle;
}
