#include "link/named_records.h"

QList<RecordKey> lackingFor(const ShopData& users, const ShopData& all) {
    QList<RecordKey> lacking;
    const auto need = [&](const char* list, const auto& records, const QString& id) {
        if (id.isEmpty() || records.contains(id)) return;
        if (const RecordKey key{list, id}; !lacking.contains(key)) lacking << key;
    };
    const auto customer = [&](const QString& id) { need("customers", all.customers, id); };
    const auto device = [&](const QString& id) { need("devices", all.devices, id); };
    const DateTime now = DateTime::now();
    for (const Job& job : users.jobs) customer(job.customerId), device(job.deviceId);
    for (const Device& owned : users.devices) customer(owned.customerId);
    for (const Appointment& visit : users.appointments)
        if (visit.isUpcoming(now)) customer(visit.customerId), device(visit.deviceId);
    for (const UsedDevice& used : users.usedDevices) {
        customer(used.sellerId), device(used.deviceId);
        need("purchases", all.purchases, used.purchaseId);
    }
    return lacking;
}
