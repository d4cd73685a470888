#include <functional>
#include <random>

#include "models/money.h"
#include "store/takings.h"
#include "support/store_fixture.h"
#include "util/numbers.h"

namespace {

/// One day of a shop, played through the store alone, with the books checked after every step.
class ShopDay : public StoreTest {
protected:
    ShopDay() {
        store->updateSettings([](AppSettings& settings) {
            settings.taxRate = 25;
            settings.cashRounding = 0.5;
        });
        screen.name = "Screen";
        screen.price = 89.95;
        cable.name = "Cable";
        cable.price = 12.34;
        screen.stock = cable.stock = 0;
        store->addPriceItems({screen, cable});
    }

    /// What the drawer and the bank hold is either for something sold or owed to a customer.
    void expectBooksBalance(const char* step) const {
        SCOPED_TRACE(step);
        double sold = 0, credited = 0, rounding = 0, paidAhead = 0;
        const auto credit = [&](const QList<CreditNote>& notes) {
            for (const CreditNote& note : notes) {
                credited += note.totals().gross;
                rounding -= note.refundRounding;
            }
        };
        for (const Job& job : store->jobs()) {
            if (!job.invoiceNumber.isEmpty()) sold += job.totals(store->settings()).gross;
            for (const CreditedInvoice& invoice : job.creditedInvoices)
                for (const CreditNote& note : job.creditNotes)
                    if (note.originalNumber == invoice.number) sold += note.totals().gross;
            for (const Payment& payment : job.payments) rounding += payment.rounding;
            credit(job.creditNotes);
            paidAhead += job.invoiceNumber.isEmpty() ? job.netPaid() : std::max(0.0, -store->balance(job));
            const double halfACoin = store->settings().cashRounding / 2;
            EXPECT_FALSE(isOwed(-store->moneyPaid(job) - halfACoin)) << "money left the drawer that never came in";
        }
        for (const Sale& sale : store->sales()) {
            sold += sale.totals().gross;
            rounding -= sale.rounding;
            credit(sale.creditNotes);
        }
        const double moneyIn = store->takings(DateTime::now()).total();
        const double owedToCustomers = store->owedToCustomers() + paidAhead;
        EXPECT_NEAR(moneyIn + rounding + store->outstanding(), sold - credited + owedToCustomers, 0.001);
        EXPECT_EQ(stockOf(screen), received(screen) - usedUp(screen));
        EXPECT_EQ(stockOf(cable), received(cable) - usedUp(cable));
    }

    int stockOf(const PriceItem& item) const { return store->item(item.id)->stock; }

    template <class Lines>
    static double unitsIn(const Lines& lines, const PriceItem& item) {
        double units = 0;
        for (const auto& line : lines)
            if (line.itemId == item.id) units += line.qty;
        return units;
    }
    double received(const PriceItem& item) const {
        double units = 0;
        for (const Purchase& purchase : store->purchases()) units += unitsIn(purchase.lines, item);
        return units;
    }
    /// On jobs and over the counter, less what came back.
    double usedUp(const PriceItem& item) const {
        double units = 0;
        const auto takeBack = [&](const QList<CreditNote>& notes, const QString& number) {
            for (const CreditNote& note : notes)
                for (const CreditLine& line : note.lines)
                    if (line.restock && line.itemId == item.id && note.originalNumber == number) units -= line.qty;
        };
        for (const Job& job : store->jobs()) {
            units += unitsIn(job.lineItems, item);
            takeBack(job.creditNotes, job.invoiceNumber);
        }
        for (const Sale& sale : store->sales()) {
            units += unitsIn(sale.lines, item);
            takeBack(sale.creditNotes, sale.number);
        }
        return units;
    }

    static LineItem lineFor(const PriceItem& item, double qty) {
        return {.description = item.name, .qty = qty, .unitPrice = item.price, .itemId = item.id};
    }
    static LineItem labour(double price) { return {.description = "Labour", .qty = 1, .unitPrice = price, .isPart = false}; }
    double balance(const QString& jobId) const { return store->job(jobId)->balance(store->settings()); }

    PriceItem screen, cable;
};

TEST_F(ShopDay, BooksBalanceAfterEveryStep) {
    Purchase delivery;
    delivery.lines = {lineFor(screen, 3), lineFor(cable, 5)};
    store->savePurchase(delivery);
    expectBooksBalance("parts come in");

    Customer anna;
    anna.name = "Anna";
    store->upsertCustomer(anna);
    Device phone;
    phone.customerId = anna.id;
    store->upsertDevice(phone);
    const QString repair = store->createJob(anna.id, phone.id, "Cracked screen").id;
    store->setStatus(repair, JobStatus::diagnosing);
    expectBooksBalance("check-in and diagnosis");

    store->addItemToJob(repair, screen.id);
    store->addLine(repair, labour(49.75));
    store->markQuoteSent(repair);
    store->approveQuote(repair);
    EXPECT_EQ(stockOf(screen), 2);
    expectBooksBalance("quote, approval and a part from stock");

    store->issueInvoice(repair);
    EXPECT_NEAR(store->outstanding(), 139.70, 0.001);
    expectBooksBalance("invoice");

    store->addPayment(repair, paying(40, "Card"));
    EXPECT_EQ(store->job(repair)->payState(store->settings()), PayState::partial);
    expectBooksBalance("part payment by card");

    store->handOver(repair, paying(99.50, "Cash"));  // 99.70 in the coins there are
    EXPECT_EQ(store->job(repair)->payState(store->settings()), PayState::paid);
    EXPECT_NEAR(balance(repair), 0, 0.0001);
    expectBooksBalance("the rest in cash");

    CreditRequest goodwill;
    goodwill.amount = 20;
    goodwill.reason = "Scratch";
    goodwill.settlement = Settlement::refund;
    store->creditJob(repair, goodwill);
    EXPECT_NEAR(store->takings(DateTime::now()).cash, 79.50, 0.001);
    expectBooksBalance("credit note with a refund in cash");

    const GiftCard card = store->sellGiftCard("Card", 50);
    expectBooksBalance("gift card sold");

    const QString second = store->createJob(anna.id, phone.id, "Dust").id;
    store->addLine(second, labour(80));
    store->issueInvoice(second);
    store->payWithGiftCard(second, card.code.toLower());
    EXPECT_NEAR(store->outstanding(), 30, 0.001);
    expectBooksBalance("gift card redeemed");

    const Sale sale = store->createSale({lineFor(cable, 2)}, "Cash");
    EXPECT_NEAR(sale.amountPaid(store->settings()), 24.50, 0.001);
    EXPECT_EQ(stockOf(cable), 3);
    expectBooksBalance("counter sale");

    CreditRequest oneCable;
    oneCable.quantities = {{0, 1}};
    oneCable.restock = {0};
    oneCable.reason = "Too short";
    oneCable.settlement = Settlement::refund;
    store->creditSale(sale.id, oneCable);
    EXPECT_EQ(stockOf(cable), 4);
    expectBooksBalance("half of the sale refunded");

    CreditRequest everything;
    everything.amount = store->job(repair)->creditable(store->settings()) - screen.price;
    everything.quantities = {{0, 1}};
    everything.restock = {0};
    everything.reason = "Repair undone";
    everything.settlement = Settlement::credit;
    store->creditJob(repair, everything);
    EXPECT_EQ(stockOf(screen), 3);
    EXPECT_TRUE(store->job(repair)->invoiceNumber.isEmpty());
    expectBooksBalance("the rest of the first invoice kept as store credit");

    store->payWithCredit(second, balance(second));
    EXPECT_NEAR(store->outstanding(), 0, 0.001);
    EXPECT_NEAR(store->customer(anna.id)->credit, 89.50, 0.001);  // the coins that were never paid don't come back
    expectBooksBalance("store credit redeemed");

    const double cash = 99.50 - 20 + 24.50 - 12.50;
    const CashUp closed = store->closeDay(DateTime::now(), cash, {});
    EXPECT_NEAR(closed.expectedCash, cash, 0.001);
    EXPECT_NEAR(closed.total(), cash + 40 + 50, 0.001);
}

/// Deposits, refunds, vouchers and invoices for several jobs in an order that nobody thought of.
TEST_F(ShopDay, BooksBalanceWhateverIsDone) {
    Customer anna;
    anna.name = "Anna";
    store->upsertCustomer(anna);
    std::mt19937 random(1);
    const auto below = [&](int end) { return int(random() % unsigned(end)); };
    const QStringList methods{"Cash", "Card", store->settings().creditMethod};
    QStringList jobs;
    const auto newJob = [&] {
        jobs << store->createJob(anna.id, {}, "Dust").id;
        store->addLine(jobs.last(), labour(below(20000) / 100.0));
    };
    const auto anyJob = [&] { return jobs[jobs.size() - 1 - below(std::min(int(jobs.size()), 8))]; };
    const QString code = store->sellGiftCard("Card", 20000).code;
    const std::function<void(const Job&)> steps[] = {
        [&](const Job&) { newJob(); },
        [&](const Job& job) { store->addPayment(job.id, paying(store->payableIn("Cash", 1 + below(300)), methods[below(3)])); },
        [&](const Job& job) { store->payWithGiftCard(job.id, code); },
        [&](const Job& job) { store->giveBack(job.id, store->moneyPaid(job), methods[below(3)]); },
        [&](const Job& job) {
            store->issueCombinedInvoice(anna.id, {job.id, anyJob()});
        },
        [&](const Job& job) {  // the repair turns out cheaper or dearer
            const double price = below(20000) / 100.0;
            if (!job.linesFrozen()) store->editJob(job.id, [&](Job& open) { open.lineItems.first().unitPrice = price; });
        },
        [&](const Job& job) {
            CreditRequest all{.quantities = {{0, 1}}, .reason = "Undone", .settlement = Settlement::refund};
            all.refundMethod = methods[below(3)];
            store->creditJob(job.id, all);
        },
    };
    newJob();
    for (int i = 0; i < 2000 && !HasFailure(); ++i) {
        const int step = below(std::size(steps));
        try {
            steps[step](*store->job(anyJob()));
        } catch (const std::exception&) {  // refused
        }
        expectBooksBalance(qPrintable(QString("step %1, number %2").arg(step).arg(i)));
    }
}

}  // namespace
