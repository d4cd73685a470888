#pragma once
#include "store/app_store.h"

// Records that many tests begin with.

/// A Danish shop's money.
inline void useKroner(AppSettings& shop) {
    shop.countryCode = "DK";
    shop.currency = "DKK";
    shop.currencySymbol = "kr.";
    shop.taxRate = 25;
}

/// "anna", whom mail and SMS reach.
inline void addAnna(AppStore& store) {
    store.upsertCustomer({.id = "anna", .name = "Anna Berg", .email = "anna@example.com", .phone = "20 30 40 50"});
}
/// Her "phone".
inline void addAnnasPhone(AppStore& store, const QString& brand, const QString& model) {
    store.upsertDevice({.id = "phone", .customerId = "anna", .type = DeviceType::phone, .brand = brand, .model = model});
}

/// A repair for Anna; without a price it has no lines.
inline QString addRepair(AppStore& store, JobStatus status, double price = 0, const QString& deviceId = "phone") {
    const QString id = store.createJob("anna", deviceId, "Cracked screen\nafter a fall").id;
    if (price > 0) store.addLine(id, {.description = "Display", .qty = 1, .unitPrice = price});
    if (status != JobStatus::intake) store.setStatus(id, status);
    return id;
}
