#include "bench/bench_prefs.h"

#include "models/record_codec.h"
#include "store/app_store.h"
#include "util/prefs_file.h"

template <>
struct Codec<BenchPrefs> {
    static BenchPrefs blank() { return {}; }
    static constexpr auto fields =
        std::tuple(field("tab", &BenchPrefs::tab), field("camera", &BenchPrefs::camera), field("meter", &BenchPrefs::meter),
                   field("owon", &BenchPrefs::owon), field("manualMode", &BenchPrefs::manualMode));
};

BenchPrefs& BenchPrefs::of(const AppStore& store) {
    static BenchPrefs prefs;
    const QString file = prefsPath(store.folder(), "bench", store.pcId());
    if (prefs.m_file != file) {
        prefs = codec::readRecord<BenchPrefs>(readPrefs(file));
        prefs.m_file = file;
    }
    return prefs;
}

void BenchPrefs::save() const {
    JsonWriter json;
    codec::writeRecord(json, *this, true);
    writePrefs(m_file, json.take());
}
