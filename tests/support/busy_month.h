#pragma once
#include "support/store_fixture.h"

/// A shop in March 2026 in which all happened that makes books hard: credits, voids, used devices, coins of half
/// a krone, half cents, gift cards, a purchase abroad, and on the 10th a tax rate that falls from 25 to 20 percent.
class BusyMonth : public StoreTest {
protected:
    const DateTime march = DateTime::local(2026, 3), april = DateTime::local(2026, 4);

    BusyMonth() {
        store->updateSettings([](AppSettings& shop) {
            shop.businessName = "Nordlys";
            shop.taxRate = 25;
            shop.cashRounding = 0.5;
            shop.loyaltyEvery = shop.pointValue = 0;
        });
        day(20, 2);
        store->upsertCustomer({.id = "anna", .kind = CustomerKind::business, .name = "Anna Berg", .credit = 30});
        store->upsertDevice({.id = "phone", .customerId = "anna", .type = DeviceType::phone, .brand = "Fairwind"});
        const QString february = sell(30, "Card");
        day(2);
        const QString repaired =
            repair("Screen", {{.description = "Screen", .qty = 1, .unitPrice = 100, .unitCost = 40},
                              {.description = "Labour", .qty = 1, .unitPrice = 49.75, .isPart = false}});
        store->handOver(repaired, Payment{.amount = 149.75, .method = "Card"});
        sell(12.34, "Cash");
        sell(12.525, "Card");
        day(5);
        const QString returned = sellUsed("first", 100, 225);
        day(6);
        store->creditSale(returned, {.quantities = {{0, 1}}, .reason = "Broken", .settlement = Settlement::refund});
        day(9);
        sellUsed("second", 100, 160);

        store->updateSettings([](AppSettings& shop) { shop.taxRate = 20; });
        day(12);
        const GiftCard card = store->sellGiftCard("Cash", 50);
        const QString paidInParts =
            repair(" screen ", {{.description = "Screen", .qty = 1, .unitPrice = 120, .unitCost = 50}});
        store->payWithCredit(paidInParts, 30);
        store->payWithGiftCard(paidInParts, card.code);
        store->addPayment(paidInParts, {.amount = 40, .method = "Cash"});
        day(14);
        store->creditJob(repaired,
                         {.amount = 10.2, .reason = "Late", .settlement = Settlement::refund, .refundMethod = "Cash"});
        store->savePurchase({.date = DateTime::now(),
                             .supplier = "Parts Ltd",
                             .lines = {{.description = "Screen", .qty = 2, .unitPrice = 10}},
                             .currency = "GBP",
                             .rate = 1.2,
                             .taxRate = 20,
                             .amountsIncludeTax = false,
                             .method = "Card"});
        day(21);
        const QString sameMonth = sell(60, "Card");
        day(25);
        for (const QString& sale : {february, sameMonth}) voidSale(sale);
    }

    QString sell(double price, const QString& method) {
        return store->createSale({{.description = "Cable", .qty = 1, .unitPrice = price}}, method).id;
    }
    /// The shop voids no sale any more, but older ones are in its books.
    void voidSale(const QString& saleId) {
        ShopData data = store->data();
        data.sales.edit(saleId)->voidedAt = DateTime::now();
        store->apply(std::move(data));
    }

    /// Bills it, too.
    QString repair(const QString& title, const QList<LineItem>& lines) {
        const QString id = store->createJob("anna", "phone", "Broken", "Mia").id;
        for (const LineItem& line : lines) store->addLine(id, line);
        store->editJob(id, [&](Job& job) { job.repairTitle = title; });
        store->issueInvoice(id);
        return id;
    }
    QString sellUsed(const QString& id, double price, double soldFor) {
        store->upsertDevice({.id = id, .brand = "Used"});
        const UsedDevice used = store->buyInDevice(id, "Passport", "Bank transfer", "anna", soldFor, price);
        return store->sellUsedDevice(used.id, "Card", soldFor).id;
    }

private:
    void day(int day, int month = 3) { setNow(DateTime::local(2026, month, day, 10)); }
};
