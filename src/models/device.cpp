#include "models/device.h"

#include <QRegularExpression>
#include <algorithm>

#include "models/manual.h"
#include "models/record_codec.h"
#include "util/check_digit.h"

template <>
struct Codec<Device> {
    static Device blank() { return {.id = {}, .type = DeviceType::other, .createdAt = {}}; }
    static constexpr auto fields =
        std::tuple(field("id", &Device::id, OwnId),
                   field("customerId", &Device::customerId, OnPapers),  // so it is known since when they own it
                   field("type", &Device::type, OnPapers), field("brand", &Device::brand, OnPapers),
                   field("model", &Device::model, OnPapers), field("serial", &Device::serial, OnPapers),
                   field("assetTag", &Device::assetTag, OnPapers), field("os", &Device::os, OnPapers),
                   field("osVersion", &Device::osVersion, OnPapers), field("notes", &Device::notes, KeepsBoth),
                   field("createdAt", &Device::createdAt), field("former", &Device::former, OmitDefault));
};
TL_CODEC(Device)
TL_ON_PAPERS_CODEC(Device)

/// Nobody looks through the shop's papers for those that name it.
void Device::keepFormer(const Device& before) {
    codec::keepFormer(*this, before, [](unsigned, std::optional<DateTime>) { return true; });
}

QString Device::title() const {
    const QString title = (brand + ' ' + model).trimmed();
    return title.isEmpty() ? label(type) : title;
}

QString systemText(DeviceOs os, const QString& version) {
    if (os == DeviceOs::none) return {};
    const QString system = label(os);
    return version.startsWith(system, Qt::CaseInsensitive) ? version : (system + ' ' + version).trimmed();
}

QStringList Device::numbers() const {
    // A line of the program's own. In people's words an IMEI may be another phone's: "Replaces the old one, IMEI …".
    static const QRegularExpression noted("^IMEI ([\\d -]+)$", QRegularExpression::MultilineOption);
    QStringList all{serial};
    for (auto found = noted.globalMatch(notes); found.hasNext();)
        if (const QString number = found.next().captured(1).trimmed(); isImei(plainCode(number))) all << number;
    return all;
}

/// Many read the model's number off the label: "HAC-001", "SM-A525F", or the barcode of its box.
static bool isOnlyOnes(const QString& serial) {
    constexpr int shortest = 10;
    static const QRegularExpression hasParts("[A-Z].*[-/.]|[-/.].*[A-Z]", QRegularExpression::CaseInsensitiveOption);
    const QString key = serialKey(serial);
    return key.size() >= shortest && !serial.contains(hasParts) && !hasCheckDigit(key);
}

QStringList Device::ownKeys() const {
    const QString name = ManualEntry::norm(model);
    QStringList keys;
    for (const QString& number : numbers()) {
        const QString key = plainCode(number);
        if (isImei(key))
            keys << key;
        else if (!name.isEmpty() && isOnlyOnes(number))
            keys << key + ' ' + name;
    }
    return keys;
}

bool Device::isSameAs(const Device& other) const {
    const auto isOthers = [keys = other.ownKeys()](const QString& key) { return keys.contains(key); };
    return id == other.id || std::ranges::any_of(ownKeys(), isOthers);
}

QString serialKey(const QString& typed) {
    constexpr int telling = 5;  // shorter ones may be shared by different devices
    // What makers leave in a board that was never given a number.
    static const QRegularExpression fillers(
        "SERIALNUMBER|SPECIFIED|APPLICABLE|AVAILABLE|DEFAULT|FILLEDBY|UNKNOWN|INVALID|\\A(.)\\1*\\z");
    static const QString counted = "012345678901234567890 0123456789ABCDEF 1234567890ABCDEF";
    const QString key = plainCode(typed);
    // "none", in whatever language
    const bool isWord = std::ranges::none_of(key, [](QChar sign) { return sign.isDigit(); });
    return key.size() < telling || isWord || key.contains(fillers) || counted.contains(key) ? QString() : key;
}
