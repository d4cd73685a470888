#include "models/customer.h"

#include "models/record_codec.h"

template <>
struct Codec<Customer> {
    static Customer blank() { return {.id = {}, .createdAt = {}}; }
    static constexpr auto fields = std::tuple(
        field("id", &Customer::id, OwnId), field("kind", &Customer::kind), field("name", &Customer::name),
        field("contactPerson", &Customer::contactPerson), field("registrationNo", &Customer::registrationNo, Always, "cvr"),
        field("email", &Customer::email), field("phone", &Customer::phone), field("address", &Customer::address),
        field("notes", &Customer::notes), field("language", &Customer::language), field("ean", &Customer::ean, OmitDefault),
        field("anonymised", &Customer::anonymised, OmitDefault), field("credit", &Customer::credit, OmitDefault),
        field("points", &Customer::points, OmitDefault), field("createdAt", &Customer::createdAt));
};
TL_CODEC(Customer)

template <>
struct Codec<Device> {
    static Device blank() { return {.id = {}, .type = DeviceType::other, .createdAt = {}}; }
    static constexpr auto fields =
        std::tuple(field("id", &Device::id, OwnId), field("customerId", &Device::customerId), field("type", &Device::type),
                   field("brand", &Device::brand), field("model", &Device::model), field("serial", &Device::serial),
                   field("assetTag", &Device::assetTag), field("os", &Device::os), field("osVersion", &Device::osVersion),
                   field("notes", &Device::notes), field("createdAt", &Device::createdAt));
};
TL_CODEC(Device)

namespace {
/// The first letter; a character outside the basic plane takes two places.
QString firstLetter(const QString& word) { return word.left(word.at(0).isHighSurrogate() ? 2 : 1); }
}  // namespace

QString Customer::initials() const {
    const QStringList words = name.simplified().split(' ', Qt::SkipEmptyParts);
    if (words.isEmpty()) return "?";
    QString letters = firstLetter(words.first());
    if (words.size() > 1) letters += firstLetter(words.last());
    return letters.toUpper();
}

QString Customer::firstName() const {
    const QString contact = kind == CustomerKind::business ? contactPerson.simplified() : QString();
    return (contact.isEmpty() ? name.simplified() : contact).section(' ', 0, 0);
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
