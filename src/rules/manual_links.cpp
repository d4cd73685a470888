#include "rules/manual_links.h"

#include "l10n/l10n.h"

namespace {

bool startsWithAny(const QString& text, std::initializer_list<const char*> starts) {
    return std::ranges::any_of(starts, [&](const char* start) { return text.startsWith(QLatin1String(start)); });
}

/// The address with a search text, encoded as a form sends it.
QUrl searchUrl(const QString& address, const QString& text) {
    const QByteArray query = QUrl::toPercentEncoding(text.trimmed()).replace("%20", "+");
    return QUrl::fromEncoded(address.toUtf8() + query);
}

struct Family {
    QString name;
    QString path;
};

Family appleFamily(DeviceType type, const QString& model) {
    if (model.startsWith("iphone") || type == DeviceType::phone) return {"iPhone", "iphone"};
    if (model.startsWith("ipad") || type == DeviceType::tablet) return {"iPad", "ipad"};
    if (model.contains("display")) return {tr("displays"), "displays"};
    return {"Mac", "mac"};
}

void addAppleSources(QList<ManualSource>& sources, const Family& family) {
    sources << ManualSource{tr("Apple repair manuals"),
                            tr("Official manuals for {family}: parts, tools and step-by-step procedures",
                               {{"family", family.name}}),
                            QUrl("https://support.apple.com/en-us/docs/" + family.path), true}
            << ManualSource{tr("Apple Self Service Repair"), tr("Genuine parts and tool rental, with the manual for each repair"),
                            QUrl("https://selfservicerepair.com/en-US/manuals"), true};
}

}  // namespace

QList<ManualSource> manualSourcesFor(const Device& device) {
    const QString brand = device.brand.trimmed().toLower(), model = device.model.trimmed().toLower();
    const QString name = (device.brand.trimmed() + " " + device.model.trimmed()).trimmed();
    QList<ManualSource> sources;
    if (brand == "apple" || startsWithAny(model, {"iphone", "ipad", "macbook", "imac", "mac ", "mac mini", "mac studio"}))
        addAppleSources(sources, appleFamily(device.type, model));
    if (name.isEmpty()) return sources;

    const bool google = brand == "google" || model.startsWith("pixel");
    const bool official = google || brand == "samsung" || model.startsWith("galaxy");
    sources << ManualSource{tr("iFixit guides for {device}", {{"device", name}}),
                            official ? tr("{brand}'s official repair guides and genuine parts are published on iFixit",
                                          {{"brand", google ? "Google" : "Samsung"}})
                                     : tr("Free step-by-step repair guides written by the repair community"),
                            searchUrl("https://www.ifixit.com/Search?query=", name), official}
            << ManualSource{
                   tr("Find the service manual"),
                   tr("Web search for \"{device} service manual\". Schematics, parts lists and adjustments", {{"device", name}}),
                   searchUrl("https://www.google.com/search?q=", name + " service manual"), false};
    return sources;
}
