#pragma once
#include "bench/meter_reading.h"

class AppStore;

/// What this computer remembers of its bench, in a small file beside the data file.
class BenchPrefs {
public:
    static BenchPrefs& of(const AppStore& store);  ///< read when it is first asked for
    void save() const;

    QString tab = QStringLiteral("meter");  ///< or "camera": on which the bench opens
    QString camera, meter;                  ///< chosen last, by id
    QString owon;                           ///< the Bluetooth meter that was found last
    MeterMode manualMode = MeterMode::diode;

private:
    QString m_file;
};
