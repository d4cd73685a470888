#include "ui/pages.h"

#include "messaging/updates.h"
#include "ui/shared/customers_and_devices.h"
#include "ui/shared/shop.h"

namespace ui {

// ---- requests and choices that screens share ---------------------------------------------

namespace {
/// Outlives every widget that listens.
template <class T, class Tag>
Notifier<T>& shared() {
    static auto* notifier = new Notifier<T>;
    return *notifier;
}
}  // namespace

Notifier<std::optional<Destination>>& shellGoTo() { return shared<std::optional<Destination>, struct GoTo>(); }
Notifier<QString>& jobFilterRequest() { return shared<QString, struct JobFilter>(); }
Notifier<bool>& ordersRequest() { return shared<bool, struct Orders>(); }
Notifier<std::optional<SettingsTopic>>& settingsRequest() { return shared<std::optional<SettingsTopic>, struct Settings>(); }
Notifier<std::optional<CounterSale>>& counterScreen() { return shared<std::optional<CounterSale>, struct Counter>(); }
Notifier<QString>& payingFor() { return shared<QString, struct PayingFor>(); }
Notifier<std::optional<UpdateInfo>>& availableUpdate() { return shared<std::optional<UpdateInfo>, struct Update>(); }
Notifier<QString>& focusedJob() { return shared<QString, struct FocusedJob>(); }

// ---- pages in the shell ---------------------------------------------------------------------

View destinationPage(Destination destination) {
    switch (destination) {
        case Destination::today:
            return todayPage();
        case Destination::customers:
            return customersPage();
        case Destination::devices:
            return devicesPage();
        case Destination::jobs:
            return jobsPage();
        case Destination::reports:
            return reportsPage();
        case Destination::settings:
            return settingsPage();
        case Destination::priceList:
            return priceListPage();
        case Destination::counter:
            return counterPage();
        case Destination::purchases:
            return purchasesPage();
        case Destination::schematics:
            return schematicsPage();
        case Destination::usbVerification:
            return usbPage();
        case Destination::bench:
            return benchPage();
    }
    return {};
}

static ReadPart readScreensAhead(ShopCopy shop) {
    std::vector<ReadPart> parts;
    for (const auto read : {&readJobsAhead, &readSearchAhead, &readCustomersAhead, &readDevicesAhead, &readReportsAhead})
        parts.push_back(read(shop));
    parts.push_back(CustomerFinder::readAhead(shop));
    std::vector<std::function<void()>> read;
    for (ReadPart& part : parts) read.push_back(co_await part);
    co_return [read] {
        for (const auto& use : read) use();
    };
}

Task<> readAhead() {
    store().setScreensReadAhead(&readScreensAhead);
    const std::function<void()> use = co_await store().readAhead(store().data());
    use();
}

}  // namespace ui
