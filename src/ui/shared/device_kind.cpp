#include "ui/shared/device_kind.h"

#include "models/manual.h"
#include "rules/device_catalogue.h"
#include "ui/shared/customers_and_devices.h"
#include "ui/shared/options.h"
#include "ui/shared/shop.h"
#include "util/text_key.h"

namespace ui {
namespace {

/// The system that a kind of device usually runs.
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

/// Whether each word begins a word of the model's name: the "b" of "blue" is no part of "Tab".
bool isNamedBy(const QString& words, const CatalogDevice& device) {
    return hasWords(ManualEntry::norm(device.brand + ' ' + device.model), words, Word::Start);
}

/// Of which kind the catalogue knows a device whose model was typed, instead of chosen from the suggestions: the model
/// itself, or one of several that are all alike, as for "MacBook Air". One it doesn't know is of the kind chosen `now`, with
/// that kind's usual system: a Huawei that follows an iPhone runs no iOS.
std::optional<CatalogDevice> typedModel(const TextValue& brand, const TextValue& model, DeviceType now) {
    constexpr int shortest = 4;
    const QString maker = brand.trimmed(), typed = ManualEntry::norm(model.text());
    if (auto known = DeviceCatalog::forDevice({.brand = maker, .model = typed})) return known;
    // Behind the model's name there may be storage, a colour or a number.
    for (QString name = typed; name.size() >= shortest; name = name.section(' ', 0, -2)) {
        const QString words = ManualEntry::norm(maker + ' ' + name);
        QList<CatalogDevice> similar = DeviceCatalog::search(words);
        similar.removeIf([&](const CatalogDevice& device) { return !isNamedBy(words, device); });
        if (similar.isEmpty()) continue;
        const auto isLikeFirst = [&](const CatalogDevice& device) {
            return device.type == similar.first().type && device.os == similar.first().os;
        };
        return std::ranges::all_of(similar, isLikeFirst) ? std::optional(similar.first()) : std::nullopt;
    }
    return typed.size() < shortest ? std::nullopt : std::optional(CatalogDevice{.type = now, .os = defaultOs(now)});
}

}  // namespace

Device newDeviceFor(const QString& customerId) {
    const auto& devices = store().devices();
    Device device{.customerId = customerId, .type = DeviceType::phone, .os = DeviceOs::ios};
    if (!devices.isEmpty()) {
        const Device& last = devices.last();
        device.type = last.type;
        device.os = last.os;
    }
    return device;
}

DeviceKind::DeviceKind(const Device& device, bool isNew, TextValue& brand, TextValue& model)
    : m_isNew(isNew), m_brand(brand), m_model(model), m_type(device.type), m_os(device.os) {
    for (TextValue* text : {&m_brand, &m_model}) text->takesScans = false;  // a serial number is neither
    if (m_isNew)
        for (TextValue* text : {&m_brand, &m_model}) connect(text, &TextValue::changed, this, &DeviceKind::followModel);
}

void DeviceKind::choose(DeviceType type) {
    // A phone runs Android, but an iPhone that was called a watch for a moment doesn't.
    const auto usual = [this](DeviceType type) {
        const auto known = typedModel(m_brand, m_model, type);
        return known && known->type == type ? known->os : defaultOs(type);
    };
    // Somebody chose the Linux on a laptop that is there already.
    const bool follows = m_isNew || m_os == usual(m_type);
    set(type, follows ? usual(type) : m_os);
    m_choseType = true;
}

void DeviceKind::set(DeviceType type, DeviceOs os) {
    m_type = type;
    m_os = os;
    m_choseType = m_choseOs = false;
    emit changed();
}

void DeviceKind::goOnWith(DeviceType type, DeviceOs os) {
    const bool choseType = !m_model.isBlank() && type != m_type, choseOs = !m_model.isBlank() && os != m_os;
    set(type, os);
    m_choseType = choseType;
    m_choseOs = choseOs;
}

/// A new device begins with the kind of the last one, which a model typed to its end need not have.
void DeviceKind::followModel() {
    const auto known = typedModel(m_brand, m_model, m_type);
    if (!known) return;
    if (!m_choseType) m_type = known->type;
    if (!m_choseOs && m_type == known->type) m_os = known->os;
    emit changed();
}

View DeviceKind::osPicker() {
    const auto choose = [this](DeviceOs os) {
        m_os = os;
        m_choseOs = true;
        emit changed();
    };
    return Picker<DeviceOs>{::tr("Operating system"), m_os, optionsOf<DeviceOs>(), choose};
}

View DeviceKind::versionField(TextValue& version) const {
    return Field{&version, ::tr("Version / firmware")}.enabled(m_os != DeviceOs::none);
}

Suggest DeviceKind::models() {
    return [this](const QString& typed) {
        std::vector<Suggestion> offers;
        for (const CatalogDevice& known : DeviceCatalog::search(typed)) {
            const auto choose = [this, known] { take(known); };
            offers.push_back({known.brand + " " + known.model, known.specs(), iconOf(known.type), choose, known.model});
        }
        return offers;
    };
}

void DeviceKind::takeOnlyModel() {
    const QString typed = ManualEntry::norm(m_brand.text() + ' ' + m_model.text());
    QList<CatalogDevice> meant = DeviceCatalog::search(m_model.text());
    meant.removeIf([&](const CatalogDevice& known) {
        return !hasWords(ManualEntry::norm(known.brand + ' ' + known.model), typed, Word::Whole);
    });
    if (typed.contains(' ') && meant.size() == 1) take(meant.first());
}

void DeviceKind::take(const CatalogDevice& known) {
    m_brand.setText(known.brand);
    m_model.setText(known.model);
    set(known.type, known.os);
}

}  // namespace ui
