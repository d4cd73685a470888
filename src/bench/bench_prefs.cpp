/*
 * Keeps one set of bench preferences in memory for the whole program, fills it from a file whose
 * path depends on the store's folder and PC id, and writes it back only when save() is called.
 */
#include "bench/bench_prefs.h"

#include "l10n/l10n.h"
#include "models/record_codec.h"
#include "store/app_store.h"
#include "util/prefs_file.h"

std::span<const EnumText> textsOf(BenchTool) {
    using L = QLatin1String;
    static constexpr EnumText texts[] = {{L("meter"), TL_TEXT("Meter")}, {L("camera"), TL_TEXT("Camera{#bench}")}};
    return texts;
}

template <>
struct Codec<BenchPrefs> {
    static BenchPrefs blank() { return {}; }
    static constexpr auto fields =
        std::tuple(field("tab", &BenchPrefs::tool), field("camera", &BenchPrefs::camera), field("meter", &BenchPrefs::meter),
                   field("owon", &BenchPrefs::owon), field("manualMode", &BenchPrefs::manualMode));
};

BenchPrefs& BenchPrefs::of(const AppStore& store) {
    static BenchPrefs prefs;
    const QString file = prefsPath(store.folder(), "bench", store.pcId());
    // Another folder or PC id gives another path. The same object is then overwritten, so
    // references handed out earlier show the new values.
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
