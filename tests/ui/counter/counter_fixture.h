#pragma once
#include "models/format.h"
#include "support/check_in_fixture.h"
#include "support/desk_fixture.h"
#include "ui/pages.h"

/// A Danish shop with half kroner as its smallest coin, whose prices include the tax.
class CounterTest : public DeskTest {
protected:
    CounterTest() {
        store->updateSettings([](AppSettings& s) {
            s.businessName = "Fixit";
            s.countryCode = "DK";
            s.currency = "DKK";
            s.currencySymbol = "kr.";
            s.taxRate = 25;
            s.cashRounding = 0.5;
            s.cashFloat = 500;
        });
        store->upsertCustomer({.id = "anna", .name = "Anna Berg", .email = "anna@example.com", .phone = "20 30 40 50"});
        store->upsertItem(
            {.id = "cable", .name = "USB-C cable", .sku = "USB-1", .price = 99.95, .stock = 10, .barcode = "5701234567899"});
        store->upsertItem({.id = "glass", .name = "Screen glass", .sku = "GL-7", .price = 149, .stock = 1});
        store->upsertItem({.id = "cleaning", .kind = ItemKind::service, .name = "Cleaning", .price = 200});
    }
    /// A repair of Anna's phone, at a price with tax.
    QString addJob(double price) {
        const QString id = store->createJob("anna", {}, "Cracked screen").id;
        store->addLine(id, {.description = "Display", .qty = 1, .unitPrice = price});
        store->setStatus(id, JobStatus::ready);
        return id;
    }
    Sale addSale(const QList<LineItem>& lines, const QString& method = "Card", const QString& customerId = {}) {
        return store->createSale(lines, method, customerId);
    }
    const Sale& sale(const QString& id) const { return *store->sales().find(id); }
    const Job& job(const QString& id) const { return *store->job(id); }
    int stock(const char* id) const { return store->item(id)->stock; }
    bool isEnabled(const QString& name) { return drive::find(desk, name) && drive::find(desk, name)->isEnabled(); }

    Printer printer;
};
