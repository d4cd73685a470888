#include "bench/bench_prefs.h"

#include <QDir>
#include <QFile>

#include "models/json_read.h"
#include "store/app_store.h"
#include "util/files.h"
#include "util/json.h"
#include "util/json_writer.h"

BenchPrefs& BenchPrefs::of(const AppStore& store) {
    static BenchPrefs prefs;
    const QString name = store.deviceId().isEmpty() ? "bench.json" : "bench-" + store.deviceId() + ".json";
    const QString file = QDir(store.folder()).filePath(name);
    if (prefs.m_file != file) {
        prefs = BenchPrefs();
        prefs.m_file = file;
        prefs.read();
    }
    return prefs;
}

void BenchPrefs::read() {
    QFile file(m_file);
    if (!file.open(QIODevice::ReadOnly)) return;
    try {
        const boost::json::value json = parseJson(file.readAll().toStdString());
        const auto* prefs = json.if_object();
        if (!prefs) return;
        tab = models::s(prefs->if_contains("tab")) == "camera" ? "camera" : "meter";
        camera = models::s(prefs->if_contains("camera"));
        meter = models::s(prefs->if_contains("meter"));
        owon = models::s(prefs->if_contains("owon"));
        manualMode = models::enumOf(prefs->if_contains("manualMode"), MeterMode::diode);
    } catch (const JsonError& error) {
        qWarning("bench preferences: %s", error.what());
    }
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
    try {
        writeFile(m_file, json.take());
    } catch (const FileError& error) {
        qWarning("bench preferences: %s", error.what());
    }
}
