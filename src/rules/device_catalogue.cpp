#include "rules/device_catalogue.h"

#include <QDebug>
#include <QFile>
#include <QRegularExpression>
#include <algorithm>

#include "l10n/l10n.h"
#include "models/device.h"
#include "models/json_read.h"
#include "models/manual.h"
#include "util/json.h"
#include "util/numbers.h"
#include "util/text_key.h"

namespace {

QList<CatalogDevice> loaded;
QHash<QString, QStringList> makers;  // of a model's name

CatalogDevice modelIn(const boost::json::object& json) {
    CatalogDevice device{.brand = models::text(json.if_contains("brand")),
                         .model = models::text(json.if_contains("model")),
                         .type = models::enumOf(json.if_contains("type"), DeviceType::other),
                         .os = models::enumOf(json.if_contains("os"), DeviceOs::other),
                         .year = toInt(json.at("year").to_number<double>()),
                         .screen = json.at("screen").to_number<double>()};
    const boost::json::value* battery = json.if_contains("battery");
    if (!models::isMissing(battery)) device.battery = toInt(battery->to_number<double>());
    return device;
}

/// How well a model answers a query; nothing when one of the words is missing.
std::optional<int> scoreOf(const CatalogDevice& device, const QString& query) {
    const QString model = ManualEntry::norm(device.model);
    const QString full = ManualEntry::norm(device.brand + ' ' + device.model);
    if (!hasWords(full, query)) return {};
    if (full == query || model == query) return 300;
    if (full.startsWith(query) || model.startsWith(query)) return 200;
    return hasWords(model, query, Word::Start) ? 100 : 0;
}

}  // namespace

QString CatalogDevice::specs() const {
    QStringList parts{QString::number(year), QString::number(screen) + "″"};
    if (battery) parts += QString::number(*battery) + " mAh";
    return parts.join(" · ");
}

QList<CatalogDevice> DeviceCatalog::read(const QByteArray& json) {
    try {
        QList<CatalogDevice> devices;
        const boost::json::value parsed = parseJson({json.constData(), size_t(json.size())});
        for (const boost::json::value& entry : parsed.as_array()) devices += modelIn(entry.as_object());
        return devices;
    } catch (const std::exception& error) {
        qWarning("device catalogue: %s", error.what());
        return {};
    }
}

void DeviceCatalog::load() {
    static bool tried = false;
    if (std::exchange(tried, true)) return;
    QFile file(":/assets/catalog/devices.json");
    if (file.open(QIODevice::ReadOnly)) loaded = read(file.readAll());
    static const QRegularExpression anybodys("\\A(\\d|pad )");  // most makers have a "13" or a "Pad 6"
    for (const CatalogDevice& device : loaded)
        if (const QString model = ManualEntry::norm(device.model); !model.contains(anybodys)) makers[model] << device.brand;
}

const QList<CatalogDevice>& DeviceCatalog::all() { return loaded; }

QList<CatalogDevice> DeviceCatalog::search(const QString& typed) {
    const QString query = ManualEntry::norm(typed);
    if (query.isEmpty()) return {};
    std::vector<std::pair<int, const CatalogDevice*>> matches;
    for (const CatalogDevice& device : loaded)
        if (const auto score = scoreOf(device, query)) matches.emplace_back(*score * 10000 + device.year, &device);
    std::ranges::stable_sort(matches, std::greater(), [](const auto& match) { return match.first; });

    QList<CatalogDevice> best;
    for (const auto& [rank, device] : matches) {
        if (best.size() == 12) break;
        best += *device;
    }
    return best;
}

std::optional<CatalogDevice> DeviceCatalog::forDevice(const Device& device) {
    const QString brand = ManualEntry::norm(device.brand), model = ManualEntry::norm(device.model);
    if (model.isEmpty()) return {};
    const auto found = std::ranges::find_if(loaded, [&](const CatalogDevice& known) {
        return ManualEntry::norm(known.model) == model && (brand.isEmpty() || ManualEntry::norm(known.brand) == brand);
    });
    return found == loaded.end() ? std::nullopt : std::optional(*found);
}

QString DeviceCatalog::brandOf(const Device& device) {
    if (!device.brand.trimmed().isEmpty()) return device.brand;
    const QStringList known = makers.value(ManualEntry::norm(device.model));
    return known.size() == 1 ? known.first() : QString();
}

QString DeviceCatalog::brandsSummary() { return tr("Apple, Samsung, Google and Xiaomi phones, tablets and MacBooks"); }
