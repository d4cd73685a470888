#include "ui/shared/customers_and_devices.h"

#include <QRegularExpression>
#include <algorithm>

#include "models/format.h"
#include "models/record_lists.h"
#include "ui/shared/shop.h"
#include "util/ids.h"
#include "util/joined.h"

namespace ui {

QString iconOf(CustomerKind kind) { return kind == CustomerKind::business ? "business" : "person_outline"; }

QString iconOf(DeviceType type) {
    static const QHash<DeviceType, const char*> icons{
        {DeviceType::phone, "smartphone"},    {DeviceType::tablet, "tablet"},
        {DeviceType::laptop, "laptop"},       {DeviceType::desktop, "desktop_windows"},
        {DeviceType::audio, "speaker"},       {DeviceType::turntable, "album"},
        {DeviceType::djGear, "graphic_eq"},   {DeviceType::console, "sports_esports"},
        {DeviceType::wearable, "watch"},      {DeviceType::camera, "photo_camera"},
        {DeviceType::drone, "flight"},        {DeviceType::scooter, "electric_scooter"},
        {DeviceType::other, "devices_other"},
    };
    return icons.value(type);
}

View kindChoice(CustomerKind kind, Handler<CustomerKind> onChanged) {
    Options<CustomerKind> kinds;
    QStringList icons;
    for (const CustomerKind each : {CustomerKind::private_, CustomerKind::business}) {
        kinds.emplace_back(each, label(each));
        icons << iconOf(each);
    }
    return Segmented<CustomerKind>{kind, kinds, std::move(onChanged), icons};
}

QString contactLine(const Customer& customer) { return joined({customer.phone, customer.email}); }

View customerRow(const Customer& customer, View trailing, Action onClick) {
    return ListTile{.title = customer.name,
                    .subtitle = contactLine(customer),
                    .leading = Icon{iconOf(customer.kind), 22, color::dim},
                    .trailing = std::move(trailing),
                    .onClick = std::move(onClick)}
        .key(customer.id);
}

QString nobodyOf(const Job& job) {
    if (store().isForShop(job)) return tr("The shop has it for sale.");
    return store().isShopsOwn(job) ? tr("Used device") : tr("Unknown customer");
}

bool isAnyForSale(const QList<const Device*>& devices) {
    return std::ranges::any_of(devices, [](const Device* device) { return store().isForSale(*device); });
}

QString titleAmong(const Device& device, const QList<const Device*>& listed) {
    constexpr int telling = 5;
    const auto isAlike = [&](const Device* other) { return other->id != device.id && other->title() == device.title(); };
    const QString serial = device.serial.trimmed(), mark = serial.isEmpty() ? device.assetTag.trimmed() : serial;
    if (mark.isEmpty() || std::ranges::none_of(listed, isAlike)) return device.title();
    return device.title() + " · " + (mark.size() > telling ? "…" + mark.last(telling) : mark);
}

QStringList searchedNumbers(const Device& device) {
    // Also what somebody wrote down of it, or of the one that it replaced.
    static const QRegularExpression inNotes("\\d[\\d -]{12,}\\d");
    QStringList texts = device.numbers();
    for (auto found = inNotes.globalMatch(device.notes); found.hasNext();) texts << found.next().captured();
    for (const QString& number : QStringList(texts)) texts << plainCode(number);
    return texts;
}

QStringList formerNumbers(const Device& device) {
    QStringList texts;
    for (const FormerField& former : device.former)
        if (former.field == "serial") texts << former.was << plainCode(former.was);
    return texts;
}

void DeviceSearch::follow(const ShopData& shop) {
    m_devices.follow(shop.devices);
    m_owners.follow(shop.customers);
    m_ownerOf.follow(shop.devices, shop.customers);
    m_newestFirst.of(shop.devices);
}

std::vector<int> DeviceSearch::find(const QString& typed) {
    m_devices.lookFor(typed);
    m_owners.lookFor(typed);
    const auto matches = [this](int place, Spelling spelling) {
        const int owner = m_ownerOf[place];
        return allWords(m_devices.words(), [&](int word) {
            return m_devices.matches(place, word, spelling) || (owner >= 0 && m_owners.matches(owner, word, spelling));
        });
    };
    return foundAt(m_newestFirst.of(m_devices.records()), matches);
}

QList<const Customer*> CustomerFinder::find(const QString& query, int limit, Spelling spelling) {
    m_search->follow(store().data());  // also before anything is typed: the first letter shall not wait for it
    return query.trimmed().isEmpty() ? QList<const Customer*>() : findOrList(query, limit, spelling);
}

QList<const Customer*> CustomerFinder::findOrList(const QString& query, int limit, Spelling spelling) {
    m_search->follow(store().data());
    m_search->lookFor(query);

    const Records<Customer>& customers = m_search->records();
    std::vector<std::tuple<bool, QString, int>> found;  // first what is spelled as it was typed; by name, then by place
    for (int i = 0; i < customers.size(); ++i)
        if (!customers.at(i).anonymised && m_search->matches(i, spelling))
            found.emplace_back(!m_search->matches(i, Spelling::AsTyped), customers.at(i).name.toLower(), i);
    const auto end = found.begin() + std::min<std::ptrdiff_t>(limit, std::ssize(found));
    std::ranges::partial_sort(found, end);

    QList<const Customer*> first;
    std::transform(found.begin(), end, std::back_inserter(first),
                   [&](const auto& entry) { return &customers.at(std::get<int>(entry)); });
    return first;
}

Task<> changeReturnAddress(Caller from, QString jobId) {
    const Job* job = store().job(jobId);
    if (!job) co_return;
    const TextQuestion question{.title = ::tr("Send it back to"),
                                .label = ::tr("Address"),
                                .initial = job->addressToReturn(store().customer(job->customerId)),
                                .lines = 3};
    const std::optional<QString> address = co_await promptText(from, question);
    if (address) store().setReturnAddress(jobId, *address);
}

View newReturnAddress(const Job& job) {
    const Customer* customer = store().customer(job.customerId);
    if (!customer || job.shippedAt || !customer->changedSince(job.createdAt, "address")) return {};
    const QString now = customer->address.trimmed();
    if (now.isEmpty() || now == job.addressToReturn(customer)) return {};
    const QString text = ::tr("New address of {name}: {address}", {{"name", customer->name}, {"address", '\n' + now}});
    return Column{
        {Text{text, type::small, color::warn, 5},
         OutlinedButton{::tr("Use this"), [id = job.id, now] { store().setReturnAddress(id, now); }}.align(Qt::AlignLeft)},
        8};
}

}  // namespace ui
