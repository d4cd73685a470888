#include "data/app_store.h"

void AppStore::clearAll() {
    if (savingStopped()) return;
    for (const Job& job : jobs()) deleteMedia(job.mediaFiles());
    for (const Purchase& purchase : purchases()) deleteMedia({purchase.photo});

    ShopData& d = m_data;
    const auto clear = [](auto&... lists) { (lists.clear(), ...); };
    clear(d.customers, d.devices, d.jobs, d.sales, d.cashUps, d.purchases, d.invoices, d.orders, d.timeEntries, d.todayNotes);
    d.settings.demoIds.clear();
    resetCounters();
    changed();
}

void AppStore::resetAll() {
    apply({});
    changed();
}
