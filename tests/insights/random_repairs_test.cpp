#include "insights/business_report.h"
#include "models/money.h"
#include "store/credits.h"
#include "store/takings.h"
#include "support/chance.h"
#include "support/sample_records.h"
#include "support/store_fixture.h"

namespace {

/// Repairs are paid, billed, credited, called off and put right in any order that the program allows. Whatever happens, no more
/// goes back than came, the cash of a closed day stays as it was counted, and a month as it was declared. --gtest_repeat tries
/// further shops.
class RandomRepairs : public StoreTest, protected Chance {
protected:
    QString method() { return oneOf<QString>({"Cash", "Card"}); }
    void begin() {
        const QString id = store->createJob("anna", {}, "Broken").id;
        for (int lines = 1 + below(4); lines > 0; --lines) {
            const double price = oneOf({200.0, 33.33, 10.05, 0.0});
            store->addLine(
                id, maybe(60) ? LineItem{.description = "Screen", .qty = 1.0 + below(2), .unitPrice = price, .itemId = "screen"}
                              : LineItem{.description = "Labour", .qty = 1, .unitPrice = price, .isPart = false});
        }
    }
    void moveOn(const Job& job) {
        const bool isBilled = !job.invoiceNumber.isEmpty();
        if (isBilled && !isOpen(job.status)) return;
        store->setStatus(job.id,
                         isBilled ? JobStatus::ready : oneOf({JobStatus::repairing, JobStatus::ready, JobStatus::cancelled}));
    }
    void handOver(const Job& job) {
        const QString by = method();
        const HandOverBill bill = store->handOverBill(job, maybe(30), by);
        const bool pays = isOwed(bill.due) && maybe(70);
        store->handOver(job.id, pays ? std::optional(paying(bill.paying, by)) : std::nullopt, bill.credit);
    }
    void pay(const Job& job) {
        const double due = store->balance(job);
        store->addPayment(job.id, paying(due > 0 && maybe(70) ? due : 10 + below(300), method()));
    }
    void credit(const Job& job) {
        const std::optional<Creditable> invoice = store->creditable({.jobId = job.id});
        if (!invoice) return;
        CreditRequest request{.reason = oneOf<QString>({"Goodwill", "Repair not done", "Wrong price", "Typing error"}),
                              .settlement = oneOf({Settlement::refund, Settlement::credit}),
                              .refundMethod = method()};
        const bool isAll = maybe(40);
        if (!isAll && maybe(50)) request.amount = round2(invoice->amount / 3);
        for (int i = 0; i < invoice->lines.size() && request.amount == 0; ++i) {
            if (isAll || maybe(50)) request.quantities[i] = invoice->left[i];
            if (maybe(50)) request.restock << i;
        }
        store->creditJob(job.id, request);
    }
    void billTogether() {
        QStringList jobs;
        for (const Job* job : store->invoiceableJobs("anna").mid(0, 3)) jobs << job->id;
        const CombinedInvoice invoice = store->issueCombinedInvoice("anna", jobs);
        const QString by = method();
        store->payCombined(invoice.id, paying(store->payableIn(by, store->invoiceBalance(invoice) / (1 + below(2))), by));
    }
    void giveBack(const Job& job) {
        store->giveBack(job.id, store->owedBack(job), maybe(70) ? method() : store->settings().creditMethod);
    }
    void takePaymentBack(const Job& job) {
        if (job.payments.isEmpty()) return;
        const Payment wrong = job.payments[below(int(job.payments.size()))];
        store->removePayment(job.id, wrong.id);
        EXPECT_FALSE(job.returnOf(wrong)) << "it was taken back already";
    }
    void step() {
        const Job job = store->jobs().at(std::max(0, int(store->jobs().size()) - 1 - below(6)));
        switch (below(14)) {
            case 0:
            case 1: return begin();
            case 2: return moveOn(job);
            case 3:
            case 4: return handOver(job);
            case 5: return pay(job);
            case 6:
            case 7:
            case 8: return credit(job);
            case 9: return billTogether();
            case 10: return giveBack(job);
            case 11: return takePaymentBack(job);
            case 12: return store->keepAsFee(job.id, job.returnable(store->settings()) / (1 + below(2)));
            default: return closeDay(DateTime::now().startOfDay().dayAfter(-1));
        }
    }
    void closeDay(DateTime day) {
        if (!m_counted.contains(day)) m_counted[day] = store->closeDay(day, {}, {}).expectedCash;
    }
    void compare() {
        constexpr double coin = 0.5;  // what came by card may go back in cash
        for (const Job& job : store->jobs()) {
            EXPECT_GE(store->moneyPaid(job), -coin) << job.number.toStdString();
            EXPECT_GE(job.received(), -coin) << job.number.toStdString();
            EXPECT_FALSE(store->isUnpaid(job) && isOwed(store->owedBack(job))) << job.number.toStdString();
        }
        EXPECT_GE(store->customer("anna")->credit, 0);
        for (const auto& [day, cash] : m_counted) EXPECT_NEAR(store->takings(day).expectedCash(0), cash, 0.005);
        const DateTime now = DateTime::now();
        for (int month = 1; month < now.month(); ++month) {
            const BusinessReport report =
                BusinessReport::build(*store, DateTime::local(2026, month), DateTime::local(2026, month + 1));
            const auto declared = m_declared.try_emplace(month, report.gross(), report.taxToPay()).first->second;
            EXPECT_NEAR(report.gross(), declared.first, 0.005) << month;
            EXPECT_NEAR(report.taxToPay(), declared.second, 0.005) << month;
        }
    }

    std::map<DateTime, double> m_counted;
    std::map<int, std::pair<double, double>> m_declared;
};

TEST_F(RandomRepairs, GiveNoMoreBackThanCame) {
    static unsigned seed = 0;
    m_random.seed(++seed);
    setNow(DateTime::local(2026, 1, 5, 9));
    addAnna(*store);
    store->updateSettings([&](AppSettings& shop) {
        useKroner(shop);
        shop.cashRounding = oneOf({0.5, 0.0});
        shop.cashFloat = 0;
        shop.pricesIncludeTax = maybe(60);
    });
    store->upsertItem({.id = "screen", .name = "Screen", .price = 200, .stock = 100});
    begin();
    for (int i = 0; i < 400 && !HasFailure(); ++i) {
        passTime(std::chrono::minutes(below(400)));
        SCOPED_TRACE("shop " + std::to_string(seed) + ", step " + std::to_string(i));
        try {
            step();
        } catch (const std::invalid_argument&) {  // refused
        } catch (const ShopError&) {
        }
        compare();
    }
}

}  // namespace
