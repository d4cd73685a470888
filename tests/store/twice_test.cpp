#include "models/money.h"
#include "support/store_fixture.h"

namespace {

/// Two clicks, two windows or two PCs on one record.
class StoreTwice : public StoreTest {
protected:
    StoreTwice() {
        store->upsertCustomer(ben);
        store->upsertItem(part);
    }
    QString invoicedJob(double price) {
        const QString id = store->createJob(ben.id, {}, "Broken").id;
        store->addLine(id, {.description = "Labour", .qty = 1, .unitPrice = price});
        store->issueInvoice(id);
        return id;
    }
    double balance(const QString& jobId) const { return store->job(jobId)->balance(store->settings()); }

    const Customer ben{.name = "Ben"};
    const PriceItem part{.name = "Screen", .stock = 10};
    const LineItem screen{.description = "Screen", .qty = 1, .unitPrice = 10, .itemId = part.id};
};

TEST_F(StoreTwice, ASecondClickRecordsNothing) {
    const QString job = invoicedJob(100), collected = invoicedJob(100), device = newId();
    const QStringList combined = {store->createJob(ben.id, {}, "A").id, store->createJob(ben.id, {}, "B").id};
    for (const QString& id : combined) store->addLine(id, screen);
    const QString invoice = store->issueCombinedInvoice(ben.id, combined).id;
    const Sale sale = store->createSale({screen, screen}, "Card");
    store->upsertDevice({.id = device, .customerId = ben.id});
    PurchaseOrder order = store->newOrder();
    order.lines = {{.itemId = part.id, .qty = 5}};
    store->saveOrder(order);

    const CreditRequest some{.amount = 10, .reason = "Scratch", .settlement = Settlement::refund};
    const QString id = newId(), saleId = newId(), usedSale = newId();
    const Payment payment{.amount = 30, .method = "Card"}, share{.amount = 15, .method = "Card"},
        half{.amount = 50, .method = "Card"};
    const auto click = [&] {
        store->addPayment(job, payment, 100);
        store->payCombined(invoice, share, 20);
        store->handOver(collected, half);
        store->creditJob(job, some);
        store->creditSale(sale.id, some);
        store->createSale({screen}, "Card", {}, false, {}, saleId);
        store->sellGiftCard("Card", 50, id);
        store->receiveOrder(order.id, {{0, 2}}, {}, id);
        store->buyInDevice(device, "Passport", "Card", ben.id, 0, 40, id);
        store->sellUsedDevice(id, "Card", 60, usedSale);
        store->closeDay(DateTime::now(), {}, {}, id);
    };
    click();
    const int lines = store->activity().size();
    const ShopData once = store->data();
    click();
    EXPECT_EQ(store->activity().size(), lines);
    EXPECT_EQ(*store->job(job), *once.jobs.find(job));
    EXPECT_EQ(*store->job(collected), *once.jobs.find(collected));
    EXPECT_DOUBLE_EQ(store->invoiceBalance(store->invoices().at(0)), 5);
    EXPECT_EQ(store->item(part.id)->stock, once.items.find(part.id)->stock);
    EXPECT_EQ(store->cashUps().size(), 1);
}

TEST_F(StoreTwice, ASecondWindowTakesNoPaymentThatIsNoLongerDue) {
    const QString job = invoicedJob(100);
    store->addPayment(job, {.amount = 100, .method = "Card"}, 100);
    EXPECT_THROW(store->addPayment(job, {.amount = 100, .method = "Card"}, 100), ChangedMeanwhile);
    EXPECT_THROW(store->handOver(job, Payment{.amount = 100, .method = "Card"}), ChangedMeanwhile);
    EXPECT_EQ(store->job(job)->status, JobStatus::intake);

    const QString part = invoicedJob(100);
    store->handOver(part, Payment{.amount = 30, .method = "Card"});
    EXPECT_THROW(store->handOver(part, Payment{.amount = 30, .method = "Card"}), ChangedMeanwhile);
    EXPECT_DOUBLE_EQ(balance(part), 70);

    const QString open = store->createJob(ben.id, {}, "Broken").id;
    store->addLine(open, screen);
    const QString combined = store->issueCombinedInvoice(ben.id, {open}).id;
    store->payCombined(combined, {.amount = 10, .method = "Card"}, 10);
    EXPECT_THROW(store->payCombined(combined, {.amount = 10, .method = "Card"}, 10), ChangedMeanwhile);
    EXPECT_EQ(balance(open), 0);
}

TEST_F(StoreTwice, APurchaseChangedElsewhereIsNeitherOverwrittenNorDoubled) {
    const Purchase shown{.lines = {screen}, .by = "Ben"};
    store->savePurchase(shown);
    Purchase mine = shown, theirs = shown;
    mine.lines[0].qty = 3;
    theirs.lines[0].qty = 5;
    store->savePurchase(theirs, shown);
    EXPECT_THROW(store->savePurchase(mine, shown), ChangedMeanwhile);
    store->savePurchase(theirs, shown);
    EXPECT_EQ(store->item(part.id)->stock, 15);
    store->deletePurchase(shown.id);
    EXPECT_THROW(store->savePurchase(mine, shown), ChangedMeanwhile);
    EXPECT_EQ(store->item(part.id)->stock, 10);
    EXPECT_TRUE(store->purchases().isEmpty());
}

}  // namespace
