#include "bench/bench_prefs.h"

#include "models/json_read.h"
#include "store/app_store.h"
#include "util/json_writer.h"
#include "util/prefs_file.h"

BenchPrefs& BenchPrefs::of(const AppStore& store) {
    static BenchPrefs prefs;
    const QString file = prefsPath(store.folder(), "bench", store.pcId());
    if (prefs.m_file != file) prefs = BenchPrefs(file);
    return prefs;
}

BenchPrefs::BenchPrefs(const QString& file) : m_file(file) {
    const boost::json::object prefs = readPrefs(file);
    tab = models::text(prefs.if_contains("tab")) == "camera" ? "camera" : "meter";
    camera = models::text(prefs.if_contains("camera"));
    meter = models::text(prefs.if_contains("meter"));
    owon = models::text(prefs.if_contains("owon"));
    manualMode = models::enumOf(prefs.if_contains("manualMode"), MeterMode::diode);
}

void BenchPrefs::save() const {
    JsonWriter json;
    json.beginObject();
    json.key("tab").value(tab);
    json.key("camera").value(camera);
    json.key("meter").value(meter);
    json.key("owon").value(owon);
    json.key("manualMode").value(nameOf(manualMode));
    json.endObject();
    writePrefs(m_file, json.take());
}
