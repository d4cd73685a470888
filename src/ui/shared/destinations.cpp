#include "ui/shared/destinations.h"

#include "ui/shared/shop.h"
#include "ui/shared/ui_prefs.h"

namespace ui {

namespace {

struct Entry {
    Destination destination;
    const char *label, *icon;
    std::optional<Permission> needs = {};
};

// In the order of Destination.
const Entry entries[] = {
    {Destination::today, TL_TEXT("Today"), "today"},
    {Destination::customers, TL_TEXT("Customers"), "people"},
    {Destination::devices, TL_TEXT("Devices"), "devices"},
    {Destination::jobs, TL_TEXT("Jobs"), "assignment"},
    {Destination::reports, TL_TEXT("Reports"), "description", Permission::reports},
    {Destination::settings, TL_TEXT("Settings"), "settings"},
    {Destination::usbVerification, TL_TEXT("USB verification"), "usb"},
    {Destination::priceList, TL_TEXT("Price list"), "sell"},
    {Destination::counter, TL_TEXT("Counter"), "point_of_sale", Permission::counter},
    {Destination::purchases, TL_TEXT("Purchases"), "shopping_basket", Permission::reports},
    {Destination::bench, TL_TEXT("Bench"), "handyman"},
    {Destination::schematics, TL_TEXT("Schematics"), "developer_board"},
};

const Entry& entryOf(Destination destination) { return entries[int(destination)]; }

}  // namespace

QString labelOf(Destination destination) { return tr(entryOf(destination).label); }
QString iconOf(Destination destination) { return entryOf(destination).icon; }

bool destinationVisible(Destination destination) {
    const auto needs = entryOf(destination).needs;
    return !needs || store().can(*needs);
}

Destination currentDestination() {
    const Destination chosen = uiPrefs().destination;
    return destinationVisible(chosen) ? chosen : Destination::today;
}

}  // namespace ui
