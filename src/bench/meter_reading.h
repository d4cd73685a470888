#pragma once
#include <optional>

#include "models/enums.h"
#include "util/date_time.h"

/// What a multimeter is set to. It is stored by name; `label` is its short text on the screens.
enum class MeterMode { dcVolts, acVolts, ohms, continuity, diode, capacitance, frequency, dcAmps, acAmps, temperature, other };
std::span<const EnumText> textsOf(MeterMode);

/// The connection to a meter; a lost one is being tried again.
enum class MeterLink { off, connecting, connected, lost };

/// What a multimeter shows at one moment, however it is connected.
struct MeterReading {
    std::optional<double> value;  ///< in `unit`; none when the meter shows no number
    QString unit;                 ///< as the meter shows it: "mV", "kΩ", "°C"
    MeterMode mode = MeterMode::other;
    bool overload = false;  ///< "OL": there is no usable value
    bool hold = false;      ///< the display is frozen
    bool rel = false;       ///< the display is a difference to a value kept in the meter
    DateTime time = DateTime::now();
    std::optional<int> decimals;  ///< as many as the meter shows, if it tells

    std::optional<double> si() const;  ///< in volts, ohms, farads, ...
    int shownDecimals() const;
    QString display() const;  ///< "0.512 V" or "OL V"
};

/// What turns a value in a unit such as "kΩ" into its base unit; 1 for what has no prefix.
double unitFactor(const QString& unit);

/// Tells when a live reading has settled enough to be kept.
class StableReading {
public:
    static constexpr DateTime::Duration settle = std::chrono::milliseconds(500);

    /// Whether the meter has shown the same since `settle` ago. Each reading is compared with the
    /// first of its run, so that a value which drifts slowly never counts as steady.
    bool add(const MeterReading& reading);
    void reset() { m_first.reset(); }

    /// Within one step of the last decimal shown.
    static bool close(const MeterReading& a, const MeterReading& b);

private:
    std::optional<MeterReading> m_first;
};
