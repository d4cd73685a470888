#pragma once

class AppStore;

/// Fills the shop with sample customers, devices, jobs, sales and purchases to explore the
/// program with. Their ids go into the settings' demoIds, by which AppStore::removeDemoData
/// finds them again. Throws ShopError when nothing can be changed now.
void loadDemoData(AppStore& store);
