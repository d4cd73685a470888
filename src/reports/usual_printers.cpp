#include "reports/usual_printers.h"

#include <QDir>
#include <QStandardPaths>

#include "models/json_read.h"
#include "util/json_writer.h"
#include "util/prefs_file.h"

/// By page::Paper::Flow.
static constexpr std::array paperKeys{"sheets", "roll", "labels"};

// Not beside the shop's data, which may lie in a folder that several PCs use.
UsualPrinters::UsualPrinters()
    : m_file(QStandardPaths::writableLocation(QStandardPaths::AppLocalDataLocation) + "/printers.json") {
    const boost::json::object kept = readPrefs(m_file);
    for (size_t i = 0; i < paperKeys.size(); ++i) m_names[i] = models::text(kept.if_contains(paperKeys[i]));
}

void UsualPrinters::remember(const page::Paper& paper, const QString& name) {
    if (name.isEmpty() || name == of(paper)) return;  // it went into a file, or where it always goes
    m_names[paper.flow] = name;
    JsonWriter json;
    json.beginObject();
    for (size_t i = 0; i < paperKeys.size(); ++i) json.key(paperKeys[i]).value(m_names[i]);
    json.endObject();
    QDir().mkpath(QFileInfo(m_file).path());
    writePrefs(m_file, json.take());
}
