#include "ui/customers_and_devices.h"

#include "models/format.h"
#include "ui/shop.h"

namespace ui {

QString iconOf(CustomerKind kind) { return kind == CustomerKind::business ? "business" : "person_outline"; }

QString iconOf(DeviceType type) {
    static const QHash<DeviceType, const char*> icons{
        {DeviceType::phone, "smartphone"},       {DeviceType::tablet, "tablet"},
        {DeviceType::laptop, "laptop"},          {DeviceType::desktop, "desktop_windows"},
        {DeviceType::audio, "speaker"},          {DeviceType::turntable, "album"},
        {DeviceType::djGear, "graphic_eq"},      {DeviceType::console, "sports_esports"},
        {DeviceType::wearable, "watch"},         {DeviceType::camera, "photo_camera"},
        {DeviceType::drone, "flight"},           {DeviceType::scooter, "electric_scooter"},
        {DeviceType::other, "devices_other"},
    };
    return icons.value(type);
}

QString contactLine(const Customer& customer) {
    QStringList parts{customer.phone, customer.email};
    parts.removeAll({});
    return parts.join(" · ");
}

QList<const Customer*> matchCustomers(const QString& query, int limit) {
    const QString wanted = query.trimmed().toLower();
    QList<const Customer*> found;
    if (wanted.isEmpty()) return found;
    for (const Customer* customer : store().customersSorted()) {
        if (found.size() == limit) break;
        const QStringList texts{customer->name, customer->email, customer->contactPerson};
        const auto holds = [&](const QString& text) { return text.toLower().contains(wanted); };
        if (std::any_of(texts.begin(), texts.end(), holds) || phoneMatches(customer->phone, wanted)) found << customer;
    }
    return found;
}

DeviceOs defaultOs(DeviceType type) {
    switch (type) {
        case DeviceType::phone:
        case DeviceType::tablet:
            return DeviceOs::android;
        case DeviceType::laptop:
        case DeviceType::desktop:
            return DeviceOs::windows;
        case DeviceType::audio:
        case DeviceType::turntable:
        case DeviceType::djGear:
            return DeviceOs::none;
        default:
            return DeviceOs::other;
    }
}

Suggest modelSuggestions(std::function<void(const CatalogDevice&)> onChosen) {
    return [onChosen = std::move(onChosen)](const QString& text) {
        std::vector<Suggestion> offers;
        for (const CatalogDevice& model : DeviceCatalog::search(text))
            offers.push_back({model.brand + " " + model.model, model.specs(), iconOf(model.type), [=] { onChosen(model); }});
        return offers;
    };
}

}  // namespace ui
