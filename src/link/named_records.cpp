/*
 * Finds the customers, devices and purchases that records name but a set of data lacks, and writes
 * them back to the store. One lackingFor walks typed records; the other loads edits into an empty
 * ShopData and hands that on. putBack goes in rounds: it stores what it can, then asks lackingFor
 * what the stored records lack in turn.
 */
#include "link/named_records.h"

#include "store/app_store.h"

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
        if (!used.isUndone()) need("purchases", all.purchases, used.purchaseId);
    }
    return lacking;
}

QList<RecordKey> lackingFor(QList<RecordEdit> users, const ShopData& all) {
    users.removeIf([](const RecordEdit& user) { return user.key.collection == "activity"; });  // many, and they name nobody
    ShopData data;
    putRecords(data, users);
    return lackingFor(data, all);
}

QList<RecordEdit> putBack(AppStore& store, QList<RecordKey> lacking, const std::function<QByteArray(const RecordKey&)>& lastOf) {
    QList<RecordEdit> all;
    while (!lacking.isEmpty()) {
        QList<RecordEdit> back;
        for (const RecordKey& key : lacking)
            if (const QByteArray last = lastOf(key); !last.isNull()) back << RecordEdit{key, {}, last};
        store.editRecords([&](ShopData& data) { putRecords(data, back); });
        // Only this round's records are looked at: a device put back may name a customer that is
        // gone too. A key for which lastOf had nothing drops out here unless another restored
        // record names it, so the loop can end.
        lacking = lackingFor(back, store.data());
        all << back;
    }
    return all;
}
