#include <set>

#include "models/money.h"
#include "store/takings.h"
#include "support/chance.h"
#include "support/sample_records.h"
#include "support/store_fixture.h"

namespace {

/// Three shops for a quarter of a year, each with somebody who keeps a pencil beside the program.
/// --gtest_repeat tries further quarters.
class Quarter : public StoreTest, protected Chance {
protected:
    Quarter() {
        static unsigned seed = 0;
        m_random.seed(++seed);
        setNow(DateTime::local(2026, 1, 5, 9));
        store->updateSettings([](AppSettings& shop) { useKroner(shop), shop.defaultWarrantyDays = 30; });
        addAnna(*store);
    }
    void eachDay(const std::function<void(int day)>& work) {
        for (int day = 0; day < 90 && !HasFailure(); ++day) {
            SCOPED_TRACE("day " + std::to_string(day));
            work(day);
            passTime(days(1));
        }
    }
};

TEST_F(Quarter, APartsManagerKnowsEveryShelfAndInvoice) {
    std::map<QString, int> shelf;
    std::set<QString> open;  // orders
    struct Expected {
        QString orderId;
        int day;  // of the next delivery, or the invoice once all has come
        double worth = 0;
        bool isInvoice = false;
    };
    QList<Expected> post;
    double paid = 0;
    const QStringList articles{"display", "battery", "glass", "cable", "port", "case"};
    for (int i = 0; i < articles.size(); ++i) {
        store->upsertItem({.id = articles[i], .name = articles[i], .price = 200.0 + i, .cost = 50.0 + 7 * i, .stock = 10,
                           .minStock = 6, .supplier = "Supplier " + articles[i]});
        shelf[articles[i]] = 10;
    }
    const auto line = [&](const QString& id, double qty, double price) {
        return LineItem{.description = id, .qty = qty, .unitPrice = price, .itemId = id};
    };
    const auto buy = [&](const QString& supplier, const LineItem& line, bool isSuspect) {
        const Purchase typed{.supplier = supplier, .lines = {line}, .taxRate = 25, .amountsIncludeTax = false};
        EXPECT_EQ(!store->duplicateOf(typed).isEmpty(), isSuspect) << line.description.toStdString();
        if (isSuspect) return;  // and isn't entered then
        store->savePurchase(typed);
        paid += line.qty * line.unitPrice;
    };
    eachDay([&](int day) {
        for (int customers = below(5); customers > 0; --customers) {
            const QString id = articles[below(int(articles.size()))];
            store->createSale({line(id, 1, 200)}, "Card");
            --shelf[id];
        }
        if (day % 7 == 0) {
            for (const PurchaseOrder& draft : store->draftOrdersForLowStock()) {
                store->markOrderSent(draft.id);
                open.insert(draft.id);
                post << Expected{draft.id, day + 2};
            }
        }
        for (const Expected& due : QList(post)) {
            if (due.day != day) continue;
            post.removeIf([&](const Expected& one) { return one.orderId == due.orderId; });
            const PurchaseOrder order = *store->orders().find(due.orderId);
            if (due.isInvoice) {
                buy(order.supplier, {.description = "Invoice with shipping", .qty = 1, .unitPrice = due.worth + 9}, true);
                continue;
            }
            const int missing = order.outstanding(), came = missing > 1 && maybe(40) ? missing - 1 : missing;
            store->receiveOrder(order.id, {{0, came}}, {});
            shelf[order.lines[0].itemId] += came;
            const double worth = came * order.lines[0].unitCost;
            paid += worth;
            if (came == missing) open.erase(order.id);
            post << Expected{order.id, day + (came == missing ? 4 : 3), due.worth + worth, came == missing};
        }
        if (day % 10 == 5) {  // one doesn't work and goes back; the shop around the corner has one at once
            const QString id = articles[below(int(articles.size()))];
            buy("Returns to " + id, line(id, 1, -40 - day), false);
            buy("Corner shop", line(id, 1, 60 + day), false);
        }
        if (day % 30 == 29) {  // two people count the same shelf, and one sells from it meanwhile
            for (const QString& id : articles) {
                const PriceItem seen = *store->item(id);
                const int counted = shelf[id] = seen.stock - below(3);
                store->applyStocktake({{id, counted}});
                store->createSale({line(id, 1, 200)}, "Card");
                --shelf[id];
                const PriceItem& now = *store->item(id);
                store->applyStocktake({{id, now.sinceCount(counted, seen.byDocuments())}});
            }
        }
        for (const auto& [id, units] : shelf) EXPECT_EQ(store->item(id)->stock, units) << id.toStdString();
        for (const PurchaseOrder& order : store->orders())
            EXPECT_EQ(order.outstanding() > 0, open.contains(order.id)) << order.number.toStdString();
    });
    EXPECT_NEAR(sumOf(store->purchases(), [](const Purchase& purchase) { return purchase.totals().net; }), paid, 0.005);
    EXPECT_GT(store->orders().size(), 5);
}

TEST_F(Quarter, ADealerKnowsWhoseEachPhoneIs) {
    struct Phone {
        QString imei, usedId, saleId, seller, owner;  // none: the shop's
        bool isRegistered = false;            // it was here since this owner has it
        double cost = 0, price = 0;
        bool isHere() const { return owner.isEmpty(); }
    };
    QList<Phone> phones;
    std::map<QString, double> credit;  // by name
    double drawer = 0, tax = 0;
    const auto someone = [&] { return oneOf<QString>({"Bo Lund", "Eva Holm", "Ida Krog"}); };
    const auto numberOf = [](const QString& name) {
        return QString(name == "Bo Lund" ? "20 11 22 33" : "20 44 55 66");  // the others share one
    };
    const auto somePhone = [&](bool isHere) -> Phone* {
        for (int tries = 0; tries < 5 && !phones.isEmpty(); ++tries)
            if (Phone& phone = phones[below(int(phones.size()))]; phone.isHere() == isHere) return &phone;
        return nullptr;
    };
    const auto nameOf = [&](const QString& customerId) {
        const Customer* customer = store->customer(customerId);
        return customer ? QString(customer->name).remove(" Marie") : QString();
    };
    const auto customerOf = [&](const QString& name) {
        for (const Customer& customer : store->customers())
            if (nameOf(customer.id) == name) return customer;
        return Customer{.name = name, .phone = numberOf(name)};
    };
    const auto repairFor = [&](Phone& phone) {
        const QList<const Device*> known = store->ownedWithNumber(phone.imei);
        const Customer owner = customerOf(phone.owner);
        const Device device =
            known.isEmpty() ? Device{.customerId = owner.id, .model = "Pocket", .serial = phone.imei} : *known.first();
        const Job job = store->checkIn(known.isEmpty() ? owner : *store->customer(device.customerId), device, {});
        EXPECT_EQ(nameOf(job.customerId), phone.owner) << "who gets its messages and its bill";
        store->handOver(job.id);
        phone.isRegistered = true;
    };
    eachDay([&](int day) {
        if (maybe(60)) phones << Phone{.imei = QString::number(356938035600000 + 7 * phones.size()), .owner = someone()};
        if (Phone* phone = maybe(50) ? somePhone(false) : nullptr) repairFor(*phone);
        if (Phone* phone = maybe(60) ? somePhone(false) : nullptr) {
            Customer seller = customerOf(phone->owner);
            seller.name = maybe(50) ? phone->owner : QString(phone->owner).replace(" ", " Marie ");  // as on the ID
            const bool inCredit = maybe(40);
            phone->cost = 100.0 + below(900);
            const QString method = inCredit ? store->settings().creditMethod : QString("Cash");
            const Device device{.model = "Pocket", .serial = phone->imei};
            phone->usedId = store->buyInDevice(device, "Passport " + phone->owner, method, seller, 0, phone->cost).id;
            (inCredit ? credit[phone->owner] : drawer) += inCredit ? phone->cost : -phone->cost;
            phone->seller = std::exchange(phone->owner, {});
            phone->saleId.clear();
        }
        if (Phone* phone = maybe(30) ? somePhone(true) : nullptr) {
            const QString deviceId = store->usedDevices().find(phone->usedId)->deviceId;
            const Job repair = store->createJob({}, deviceId, "New battery");
            store->addLine(repair.id, {.description = "Battery", .qty = 1, .unitPrice = store->priceForJob(repair, 90)});
            store->setStatus(repair.id, maybe(50) ? JobStatus::ready : JobStatus::repairing);
        }
        if (Phone* phone = maybe(50) ? somePhone(true) : nullptr) {
            const double price = phone->cost + below(400) - 50;
            phone->saleId = store->sellUsedDevice(phone->usedId, "Cash", price).id;
            drawer += phone->price = price;
            tax += store->payable(std::max(0.0, price - phone->cost) / 5);
            phone->owner = someone();
            phone->isRegistered = false;
        }
        if (Phone* phone = maybe(15) ? somePhone(false) : nullptr; phone && !phone->saleId.isEmpty()) {  // it doesn't work
            store->creditSale(phone->saleId, {.quantities = {{0, 1}},
                                              .restock = {0},
                                              .reason = "Part returned",
                                              .settlement = Settlement::refund,
                                              .refundMethod = "Cash"});
            drawer -= phone->price;
            phone->usedId = store->usedDevices().last().id;
            phone->saleId.clear();
            phone->owner.clear();
        }
        if (Phone* phone = day % 20 == 19 ? somePhone(true) : nullptr) {  // who sold it wants it back
            const UsedDevice used = *store->usedDevices().find(phone->usedId);
            const bool inCredit = store->isCreditMethod(used.method), isSpent = inCredit && credit[phone->seller] < phone->cost;
            const bool wasSold = std::ranges::count(store->usedDevices(), used.purchaseId, &UsedDevice::purchaseId) > 1;
            if (isSpent || wasSold) {
                EXPECT_THROW(store->deletePurchase(used.purchaseId), ShopError);
            } else {
                store->deletePurchase(used.purchaseId);
                (inCredit ? credit[phone->seller] : drawer) += inCredit ? -phone->cost : phone->cost;
                phone->owner = phone->seller;
                phone->isRegistered = true;
            }
        }
        for (const Phone& phone : std::as_const(phones)) {
            const QList<const Device*> theirs = store->ownedWithNumber(phone.imei);
            EXPECT_EQ(!theirs.isEmpty(), !phone.isHere() && phone.isRegistered) << phone.imei.toStdString();
            for (const Device* device : theirs) EXPECT_EQ(nameOf(device->customerId), phone.owner) << phone.imei.toStdString();
            if (phone.usedId.isEmpty()) continue;
            const UsedDevice& used = *store->usedDevices().find(phone.usedId);
            EXPECT_EQ(used.inStock(), phone.isHere());
            EXPECT_EQ(used.idDocument, "Passport " + phone.seller);
        }
        for (const Job& job : store->jobs())
            if (job.customerId.isEmpty() && isOpen(job.status))
                EXPECT_EQ(job.status, JobStatus::repairing) << "nobody comes for what was ready in the shop";
    });
    EXPECT_EQ(store->customers().size(), 4) << "three people beside Anna, whatever their IDs say";
    for (const Customer& customer : store->customers())
        EXPECT_NEAR(customer.credit, credit[nameOf(customer.id)], 0.005) << customer.name.toStdString();
    double cash = 0;
    for (int day = 0; day <= 90; ++day) cash += store->takings(DateTime::now() - days(day)).expectedCash(0);
    EXPECT_NEAR(cash, drawer, 0.005);
    EXPECT_NEAR(sumOf(store->usedDevices(), [&](const UsedDevice& used) { return store->marginVat(used); }), tax, 0.005);
    EXPECT_EQ(store->outstanding(), 0);
}

TEST_F(Quarter, AShopWithComplaintsKnowsWhatIsUnderWarranty) {
    store->upsertItem({.id = "display", .name = "Display", .price = 500, .stock = 1000});
    struct Claim {
        QString deviceId, jobId;
        int warrantyUntil = -1;  // day, at its end
    };
    QList<Claim> claims;
    double owed = 0, billed = 0, back = 0;
    int fitted = 0;
    eachDay([&](int day) {
        for (int visitors = below(4); visitors > 0; --visitors) {
            const bool isKnown = !claims.isEmpty() && maybe(40);
            Claim claim = isKnown ? claims.takeAt(below(int(claims.size()))) : Claim{.deviceId = newId()};
            if (!isKnown) store->upsertDevice({.id = claim.deviceId, .customerId = "anna", .model = "Pocket"});
            const Job job = store->createJob("anna", claim.deviceId, "Black screen");
            const bool isCovered = claim.warrantyUntil >= day;
            EXPECT_EQ(!job.warrantyOfJobId.isEmpty(), isCovered);
            claim.jobId = job.id;
            store->addItemToJob(job.id, "display");
            store->markQuoteSent(job.id);
            switch (below(6)) {
                case 0:  // no to the quote
                    store->declineQuote(job.id, false);
                    store->handOver(job.id);
                    break;
                case 1: {  // called off, and what was paid before is kept in part
                    store->addPayment(job.id, paying(200, "Card"));
                    store->setStatus(job.id, JobStatus::cancelled);
                    store->keepAsFee(job.id, 150);
                    EXPECT_EQ(store->job(job.id)->status, JobStatus::ready) << "the phone is still here";
                    store->giveBack(job.id, 50, "Card");
                    store->handOver(job.id);
                    billed += 150;
                    break;
                }
                default: {
                    store->approveQuote(job.id);
                    const bool isFree = isCovered;
                    if (isFree) {
                        LineItem free = store->job(job.id)->lineItems[0], full = free;
                        free.unitPrice = 0;
                        store->changeLine(job.id, full, free);
                    }
                    store->setStatus(job.id, JobStatus::ready);
                    const bool isPaid = isFree || maybe(80);
                    store->handOver(job.id, isFree || !isPaid ? std::nullopt : std::optional(paying(500, "Card")));
                    ++fitted;
                    claim.warrantyUntil = day + 30;
                    if (isFree) break;
                    billed += 500;
                    if (!isPaid) owed += 500;
                    if (!isPaid || maybe(70)) break;
                    const bool isGoodwill = maybe(50);  // or the display never worked
                    CreditRequest all{.reason = "Complaint", .settlement = Settlement::refund};
                    if (isGoodwill)
                        all.amount = 500;
                    else
                        all.quantities = {{0, 1}}, claim.warrantyUntil = -1;
                    store->creditJob(job.id, all);
                    back += 500;
                }
            }
            claims << claim;
        }
        for (const Claim& claim : std::as_const(claims))
            EXPECT_EQ(store->warrantyJobFor(claim.deviceId) != nullptr, claim.warrantyUntil >= day);
    });
    EXPECT_NEAR(store->outstanding(), owed, 0.005);
    EXPECT_NEAR(sumOf(store->jobs(), &Job::received), billed - owed - back, 0.005);
    EXPECT_EQ(store->item("display")->stock, 1000 - fitted);
    EXPECT_GT(claims.size(), 20);
}

}  // namespace
