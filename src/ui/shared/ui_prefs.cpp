#include "ui/shared/ui_prefs.h"

#include <QDir>

#include "models/json_read.h"
#include "ui/kit/theme.h"
#include "util/json_writer.h"
#include "util/prefs_file.h"

namespace ui {

UiPrefs& uiPrefs() {
    static auto* prefs = new UiPrefs;  // outlives every screen that listens
    return *prefs;
}

bool hasRoomForSidebar(const QWidget* page) { return isWide(page, 1100); }

void UiPrefs::load(const QString& folder) {
    m_file = QDir(folder).filePath("ui_prefs.json");
    m_writer.setMaxThreadCount(1);
    read(readPrefs(m_file));
    emit m_notifier.changed();
}

/// What is missing or damaged gets its default.
void UiPrefs::read(const boost::json::object& prefs) {
    const auto isTrue = [&](const char* key) {
        const auto* value = prefs.if_contains(key);
        return value && value->is_bool() && value->get_bool();
    };
    const auto textOf = [&](const char* key) {
        const auto value = models::stringIn(prefs.if_contains(key)).value_or("");
        return QString::fromUtf8(value.data(), qsizetype(value.size()));
    };
    m_sidebarHidden = isTrue("sidebarHidden");
    m_detailsHidden = isTrue("detailsHidden");
    m_backupCopyDir = textOf("backupCopyDir");
    m_readOfCopy = textOf("readOfCopy");
    m_scannerForUs = prefs.contains("scannerForUs") ? std::optional(isTrue("scannerForUs")) : std::nullopt;
    destination = Destination(qBound(0, models::integer(prefs.if_contains("page")), int(Destination::schematics)));
    mirroredBoards = textOf("mirroredBoards").split('\n', Qt::SkipEmptyParts);
    const auto placeOf = [&](const char* key) { return QByteArray::fromBase64(textOf(key).toLatin1()); };
    windowPlace = placeOf("window");
    meterWindow = placeOf("meterWindow");
    cameraWindow = placeOf("cameraWindow");
    benchOnTop = isTrue("benchOnTop");
}

void UiPrefs::setSidebarHidden(bool hidden) {
    m_sidebarHidden = hidden;
    changed();
}
void UiPrefs::setDetailsHidden(bool hidden) {
    m_detailsHidden = hidden;
    changed();
}
void UiPrefs::setBackupCopyDir(const QString& folder) {
    m_backupCopyDir = folder.trimmed();
    changed();
}
void UiPrefs::setReadOfCopy(const QString& file) {
    m_readOfCopy = file;
    changed();
}
void UiPrefs::setScannerForUs(bool isForUs) {
    m_scannerForUs = isForUs;
    changed();
}

void UiPrefs::changed() {
    save();
    emit m_notifier.changed();
}

void UiPrefs::save() {
    if (m_file.isEmpty()) return;
    JsonWriter json;
    json.beginObject();
    json.key("sidebarHidden").value(m_sidebarHidden);
    json.key("detailsHidden").value(m_detailsHidden);
    if (!m_backupCopyDir.isEmpty()) json.key("backupCopyDir").value(m_backupCopyDir);
    if (!m_readOfCopy.isEmpty()) json.key("readOfCopy").value(m_readOfCopy);
    if (m_scannerForUs) json.key("scannerForUs").value(*m_scannerForUs);
    if (destination != Destination::today) json.key("page").value(int(destination));
    if (!mirroredBoards.isEmpty()) json.key("mirroredBoards").value(mirroredBoards.join('\n'));
    const std::pair<const char*, const QByteArray&> places[] = {
        {"window", windowPlace}, {"meterWindow", meterWindow}, {"cameraWindow", cameraWindow}};
    for (const auto& [key, place] : places)
        if (!place.isEmpty()) json.key(key).value(QString::fromLatin1(place.toBase64()));
    if (benchOnTop) json.key("benchOnTop").value(true);
    json.endObject();
    m_writer.start([file = m_file, text = json.take()] { writePrefs(file, text); });
}

}  // namespace ui
