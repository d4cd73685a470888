#pragma once
#include "models/format.h"
#include "support/desk_fixture.h"
#include "ui/purchases/purchase_dialog.h"

/// A Danish shop that buys displays.
class PurchasesTest : public DeskTest {
protected:
    PurchasesTest() {
        setNow(DateTime::local(2026, 3, 18, 11));
        store->updateSettings([](AppSettings& s) {
            s.countryName = "Denmark";
            s.currency = "DKK";
            s.currencySymbol = "kr.";
            s.taxRate = 25;
        });
        store->upsertItem({.id = "display", .name = "Display Pocket 5", .sku = "DP5", .price = 900, .cost = 300, .stock = 4});
        store->upsertItem({.id = "repair", .kind = ItemKind::service, .name = "Repair", .sku = "REP", .price = 400});
    }
    Purchase purchase(const QString& supplier, double price, const std::function<void(Purchase&)>& edit = {}) {
        Purchase made;
        made.id = supplier;
        made.supplier = supplier;
        made.taxRate = 25;
        made.lines = {{.description = "Parts", .qty = 1, .unitPrice = price}};
        if (edit) edit(made);
        store->savePurchase(made);
        return made;
    }
    const Purchase& stored(const QString& id) { return *store->purchases().find(id); }
    int stock() { return store->item("display")->stock; }
};
