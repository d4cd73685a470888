#include <QDir>
#include <QSet>

#include "l10n/l10n.h"
#include "store/app_store.h"
#include "store/demo_data.h"

void AppStore::clearAll() {
    requireOwner();
    requireMainPc();
    whileHolding([](FolderGuard*) {});
    ShopData& d = m_data;
    const auto clear = [](auto&... lists) { (lists.clear(), ...); };
    clear(d.customers, d.devices, d.jobs, d.sales, d.cashUps, d.purchases, d.invoices, d.orders, d.timeEntries, d.todayNotes);
    d.items.removeIf([&](const PriceItem& item) { return isSampleItem(item, settings().currency); });
    d.settings.demoIds.clear();
    d.settings.erasedAt = DateTime::now();
    resetCounters();
    changed();
}

void AppStore::resetAll() {
    dropMedia(QDir(m_mediaDir).entryList(QDir::Files));
    apply({});
    changed();
}

bool AppStore::hasDemoData() const {
    return std::ranges::any_of(settings().demoIds, [&](const QString& id) { return customer(id) || sales().contains(id); });
}

void AppStore::removeDemoData() {
    whileHolding([](FolderGuard*) {});
    const QSet<QString> samples(settings().demoIds.begin(), settings().demoIds.end());
    const auto isSample = [&](const auto& record) { return samples.contains(record.id); };

    for (const Sale& sale : sales())
        if (isSample(sale)) move(-movedBy(sale));
    for (const Purchase& purchase : purchases())
        if (isSample(purchase)) move(-movedBy(purchase));
    m_data.sales.removeIf(isSample);
    m_data.purchases.removeIf(isSample);
    m_data.orders.removeIf(isSample);
    m_data.todayNotes.removeIf(isSample);
    removeJobs(isSample);

    // Sample customers and devices for which the user did real work are real from now on.
    QSet<QString> needed;
    for (const Job& job : jobs()) needed << job.deviceId << job.customerId;
    for (const UsedDevice& used : usedDevices()) needed << used.deviceId << used.sellerId;
    for (const Sale& sale : sales()) needed << sale.customerId;
    for (const Appointment& visit : appointments()) needed << visit.deviceId << visit.customerId;
    const auto isUnneeded = [&](const auto& record) { return isSample(record) && !needed.contains(record.id); };
    m_data.devices.removeIf(isUnneeded);
    for (const Device& device : devices()) needed << device.customerId;
    m_data.customers.removeIf(isUnneeded);

    QSet<QString> usedItems;
    const auto use = [&](const auto& lines) {
        for (const auto& line : lines) usedItems << line.itemId;
    };
    for (const Job& job : jobs()) use(job.lineItems);
    for (const Sale& sale : sales()) use(sale.lines);
    for (const Purchase& purchase : purchases()) use(purchase.lines);
    for (const PurchaseOrder& order : orders()) use(order.lines);
    m_data.items.removeIf(
        [&](const PriceItem& item) { return isSampleItem(item, settings().currency) && !usedItems.contains(item.id); });

    m_data.settings.demoIds.clear();
    if (!hasRealDocuments()) resetCounters();
    log(tr("Sample data removed"));
    changed();
}
