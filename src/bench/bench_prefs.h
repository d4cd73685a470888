#pragma once
#include "bench/meter_reading.h"

class AppStore;

/// What a bench works with. It is stored by name.
enum class BenchTool { meter, camera };
std::span<const EnumText> textsOf(BenchTool);

/// What this PC remembers of its bench, in a small file beside the data file.
class BenchPrefs {
public:
    static BenchPrefs& of(const AppStore& store);  ///< read when it is first asked for
    void save() const;

    BenchTool tool = BenchTool::meter;  ///< on which the bench beside a board opens
    QString camera, meter;              ///< chosen last, by id
    QString owon;                       ///< the Bluetooth meter that was found last
    MeterMode manualMode = MeterMode::diode;

private:
    QString m_file;
};
