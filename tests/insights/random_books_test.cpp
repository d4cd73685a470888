#include "insights/monthly_reports.h"
#include "support/chance.h"
#include "support/store_fixture.h"

namespace {

/// A shop bills, sells and takes back for some months. What each paper said when it was issued is noted in a second set of
/// books, and no report may ever say anything else. --gtest_repeat tries further shops.
class RandomBooks : public StoreTest, protected Chance {
protected:
    void note(const Totals& exact, int sign = 1) {
        const Totals paper = exact.rounded(2);
        const DateTime now = DateTime::now();
        Totals& month = m_months[{now.year(), now.month()}];
        month.gross += sign * paper.gross;
        month.tax += sign * paper.tax;
    }
    LineItem line() {
        return {.description = "Part", .qty = double(1 + below(4)), .unitPrice = oneOf({49.95, 10.02, 0.35, 99.99, 3.33, 150.0})};
    }
    void bill() {
        QStringList jobs;
        for (int i = 0; i <= below(3); ++i) {
            jobs << store->createJob("anna", {}, "Broken").id;
            for (int lines = 0; lines <= below(3); ++lines) store->addLine(jobs.last(), line());
        }
        jobs.size() > 1 ? void(store->issueCombinedInvoice("anna", jobs)) : void(store->issueInvoice(jobs.first()));
        for (const QString& id : jobs) {
            const Job& job = *store->job(id);
            note(job.totals(store->settings()));
            if (maybe(50)) store->addPayment(id, paying(job.balance(store->settings()), "Card"));
        }
    }
    /// Part of the lines, an amount, or all that is left.
    CreditRequest request(const QList<LineItem>& lines, const std::function<double(int)>& left, double most) {
        CreditRequest request{.reason = "Wrong", .settlement = Settlement::credit};
        const bool isRest = maybe(40);
        if (!isRest && maybe(40)) request.amount = round2(most / 3);
        for (int i = 0; i < lines.size() && request.amount == 0; ++i)
            if (left(i) > 0) request.quantities[i] = isRest ? left(i) : 1;
        return request;
    }
    void step() {
        const QString job = oneOf(store->jobs()).id, sale = oneOf(store->sales()).id;
        const int what = below(10);
        if (what < 3) {
            bill();
        } else if (what < 8) {
            const Job& billed = *store->job(job);
            const auto left = [&](int i) { return billed.creditableQty(i); };
            note(store->creditJob(job, request(billed.lineItems, left, billed.creditable(store->settings()))).totals(), -1);
        } else if (what < 9) {
            note(store->createSale({line(), line()}, "Card", "anna").totals());
        } else {
            const Sale& sold = *store->sales().find(sale);
            const auto left = [&](int i) { return sold.creditableQty(i); };
            note(store->creditSale(sale, request(sold.lines, left, sold.creditable(store->settings()))).totals(), -1);
        }
    }

    std::map<std::pair<int, int>, Totals> m_months;
};

TEST_F(RandomBooks, NoMonthSaysAnythingElseLater) {
    static unsigned seed = 0;
    m_random.seed(++seed);
    setNow(DateTime::local(2026, 1, 2, 9));
    store->upsertCustomer({.id = "anna", .name = "Anna"});
    store->updateSettings([&](AppSettings& s) {
        s.taxRate = oneOf({25.0, 19.0, 7.7});
        s.pricesIncludeTax = maybe(50);
    });
    bill();
    note(store->createSale({line()}, "Card", "anna").totals());
    for (int i = 0; i < 200; ++i) {
        passTime(std::chrono::hours(12));
        try {
            step();
        } catch (const std::invalid_argument&) {  // nothing is left of it to credit
        }
    }
    for (const BusinessReport& month : MonthlyReports().of(*store, DateTime::now(), 6)) {
        const Totals& papers = m_months[{month.from.year(), month.from.month()}];
        EXPECT_NEAR(month.gross(), papers.gross, 1e-6) << "shop " << seed << ", month " << month.from.month();
        EXPECT_NEAR(month.tax(), papers.tax, 1e-6) << "shop " << seed << ", month " << month.from.month();
    }
}

}  // namespace
