#pragma once

class AppStore;
class QString;
struct PriceItem;

/// Fills the shop with sample customers, devices, jobs, sales and purchases to explore the
/// program with. Their ids go into the settings' demoIds, by which AppStore::removeDemoData
/// finds them again. Throws ShopError when nothing can be changed now.
void loadDemoData(AppStore& store);
/// Whether the item is one of the sample price list, as it was added to a shop with this currency.
bool isSampleItem(const PriceItem& item, const QString& currency);
