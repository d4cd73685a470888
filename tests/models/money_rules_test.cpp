/*
 * Checks the sums on which invoices, payments, credits and orders rest, and the deadlines of a
 * job. Totals splits an amount into net, tax and gross; jobs, sales, credit notes and purchases
 * build theirs from lines, a tax rate and whether prices include tax. The tests take kShop as the
 * settings, with 25 percent included in the price, and kNow as the present moment where days are
 * counted. Several cases lie just on either side of half a cent or of midnight, where a small
 * change of the rules shows first.
 */
#include <gmock/gmock.h>

#include "models/format.h"
#include "models/job.h"
#include "models/sale.h"
#include "models/settings.h"
#include "models/stock.h"

using std::chrono::days;

namespace {

const AppSettings kShop{.taxRate = 25, .pricesIncludeTax = true};
const DateTime kNow = DateTime::local(2026, 3, 2, 12);

// Holds the time at kNow as long as it lives. The destructor sets the clock back even if an
// assertion leaves the test early, so later tests do not run at a fixed time.
struct FixedClock {
    FixedClock() {
        setClock([] { return kNow; });
    }
    ~FixedClock() { setClock(nullptr); }
};

QList<LineItem> lines(double total) { return {{.qty = 1, .unitPrice = total}}; }
// The amount includes tax only if CreditNote does so by default; the rate is that of kShop.
CreditNote credit(const QString& invoice, double amount) {
    return {.originalNumber = invoice, .lines = {{.qty = 1, .unitPrice = amount}}, .taxRate = 25};
}

}  // namespace

TEST(Money, TotalsSplitAnAmount) {
    EXPECT_EQ(Totals::of(true, 119, 19), (Totals{100, 19, 119, 19, true}));
    EXPECT_EQ(Totals::of(false, 100, 19), (Totals{100, 19, 119, 19, false}));
    // At -100 percent the division that takes the tax out of a price would be by zero. The amount
    // then stays whole, with no tax.
    EXPECT_EQ(Totals::of(true, 50, -100), (Totals{50, 0, 50, -100, true}));
    EXPECT_EQ(Totals::of(false, 0, 25), (Totals{0, 0, 0, 25, false}));
}

TEST(Money, NetAndTaxAlwaysAddUpToTheTotal) {
    const auto cents = [](double amount) { return std::llround(amount * 100); };
    for (const bool inclusive : {true, false})
        for (const double rate : {5., 20., 25.})
            for (int price = 1; price <= 200'000; ++price) {
                // Runs through each price from 0.01 to 2000.00. Rounding net, tax and gross one by
                // one could leave them a cent apart, so the entered amount must stay and the other
                // two must fit it.
                const Totals exact = Totals::of(inclusive, price / 100.0, rate), shown = exact.rounded(2);
                ASSERT_EQ(cents(shown.net) + cents(shown.tax), cents(shown.gross)) << price << " at " << rate;
                ASSERT_EQ(cents(inclusive ? shown.gross : shown.net), price) << price << " at " << rate;
                // The tax shown may be off by half a cent at most; the last digits allow for
                // floating-point error.
                ASSERT_LE(std::abs(shown.tax - exact.tax), 0.005001) << price << " at " << rate;
            }
    // The tax is 2.505 and the gross 12.525, and both round up, so 10.02 and 2.51 still make
    // 12.53.
    EXPECT_EQ(Totals::of(false, 10.02, 25).rounded(2), (Totals{10.02, 2.51, 12.53, 25, false}));
    EXPECT_EQ(fmtNumber(Totals::of(false, 10.02, 25).gross), "12,53") << "shown like what is due";
    // Without decimals, 799.2 and 199.8 become 799 and 200, which again make 999.
    EXPECT_EQ(Totals::of(true, 999, 25).rounded(0), (Totals{799, 200, 999, 25, true}));
}

TEST(Money, JobPayState) {
    struct Case {
        const char* invoice;
        double owed;
        double paid;
        PayState state;
    };
    // Less than half a cent open counts as paid: 99.997 is enough for 100, 99.99 is not. Without
    // an invoice nothing is unpaid yet, but a deposit is already partial.
    for (const Case& c : {Case{"", 100, 0, PayState::none},
                          {"", 100, 20, PayState::partial},
                          {"INV-1", 100, 0, PayState::unpaid},
                          {"INV-1", 100, 99.997, PayState::paid},
                          {"INV-1", 100, 99.99, PayState::partial},
                          {"INV-1", 100, 105, PayState::paid},
                          {"INV-1", 0, 0, PayState::paid}}) {
        Job job{.invoiceNumber = c.invoice, .lineItems = lines(c.owed)};
        if (c.paid > 0) job.payments = {{.amount = c.paid}};
        EXPECT_EQ(job.payState(kShop), c.state) << c.invoice << c.owed << ' ' << c.paid;
    }
}

TEST(Money, JobBalanceCountsOnlyCreditsOfItsPresentInvoice) {
    Job job{.invoiceNumber = "INV-1", .payments = {{.amount = 99.5, .rounding = 0.2}}, .lineItems = lines(150)};
    EXPECT_DOUBLE_EQ(job.paid(), 99.7);
    job.creditNotes = {credit("INV-1", 150)};
    // The credit takes back the whole 150, and 60 + 39.7 give back all of the 99.7 that was paid,
    // so nothing is open on either side.
    job.creditNotes[0].refundAmount = 60;
    job.creditNotes[0].movedToCredit = 39.7;
    EXPECT_NEAR(job.balance(kShop), 0, 1e-9);

    // The credit belongs to the former invoice and no longer lowers what is owed. The money given
    // back still counts, so the full 150 is open again.
    job.invoiceNumber = "INV-2";
    EXPECT_NEAR(job.balance(kShop), 150, 1e-9);

    // A rate of 0 on the job is a rate of its own and beats the shop's. Only an absent one falls
    // back to 25 percent, which is 30 of 150.
    job.taxRate = 0;
    EXPECT_EQ(job.totals(kShop).tax, 0);
    job.taxRate = {};
    EXPECT_DOUBLE_EQ(job.totals(kShop).tax, 30);
}

TEST(Money, WhatEarlierVersionsSettledToTheFractionStaysSettled) {
    // The payment counts as 12.53 - 0.005 = 12.525, the exact sum of the lines. Measured against
    // the rounded 12.53, half a cent would seem open.
    const Job job{.invoiceNumber = "INV-1", .payments = {{.amount = 12.53, .rounding = -0.005}}, .lineItems = lines(12.525)};
    EXPECT_EQ(job.balance(kShop), 0);
    EXPECT_EQ(job.payState(kShop), PayState::paid);
}

TEST(Money, JobDeadlines) {
    const FixedClock clock;
    // The invoice dates from the first moment of February 16, so its 14 days reach to the end of
    // today. One tick earlier it is from the 15th, and the last day was yesterday.
    Job job{.invoiceDate = kNow - days(14) - std::chrono::hours(12), .lineItems = lines(100)};
    EXPECT_GE(*job.dueDate(), kNow) << "the last day counts to its end";
    job.invoiceDate = *job.invoiceDate - DateTime::Duration(1);
    EXPECT_LT(*job.dueDate(), kNow);

    job.quoteSentAt = kNow - days(14) - std::chrono::hours(12);
    EXPECT_FALSE(job.quoteExpired(kShop));
    job.quoteSentAt = kNow - days(15);
    EXPECT_TRUE(job.quoteExpired(kShop));
    // The job's own number of days goes before the shop's, and an issued form before both with its
    // longer term.
    job.quoteDays = 15;
    EXPECT_FALSE(job.quoteExpired(kShop)) << "the quote holds for as long as it said";
    job.quoteDays.reset();
    job.formIssuedAt = job.quoteSentAt;
    EXPECT_FALSE(job.quoteExpired(kShop)) << "the form binds for 30 days";
    job.formIssuedAt.reset();
    // With 0 days a quote never expires. The largest int must not overflow the date and so make
    // the quote look expired.
    EXPECT_FALSE(job.quoteExpired(AppSettings{.quoteValidDays = 0}));
    EXPECT_FALSE(job.quoteExpired(AppSettings{.quoteValidDays = std::numeric_limits<int>::max()}));
    job.approved = true;
    EXPECT_FALSE(job.quoteExpired(kShop));

    job.promisedAt = kNow - days(1);
    // From 18:00 to noon are only 18 hours, but the calendar moved on by one day, so the wait is
    // 1. It counts only while the job is ready, and from then on the job is no longer late.
    job.readyAt = DateTime::local(2026, 3, 1, 18);
    EXPECT_EQ(job.daysWaiting(), 0);
    EXPECT_TRUE(job.isLate());
    job.status = JobStatus::ready;
    EXPECT_EQ(job.daysWaiting(), 1);
    EXPECT_FALSE(job.isLate());
}

TEST(Money, CreditNotesAndSales) {
    const CreditNote note{
        .lines = {{.qty = 1, .unitPrice = 80}, {.qty = 2, .unitPrice = 10}}, .taxRate = 25, .pricesIncludeTax = false};
    EXPECT_EQ(note.lineSum(), 100);
    EXPECT_EQ(note.totals().gross, 125);

    // The 20 include 4 of tax, which leaves 16 net. Rounding at the till lowers what was paid to
    // 19.75, but not the totals.
    Sale sale{.lines = {{.qty = 2, .unitPrice = 10}}, .taxRate = 25, .rounding = -0.25};
    EXPECT_EQ(sale.totals().net, 16);
    EXPECT_EQ(sale.amountPaid(kShop), 19.75);
    sale.creditNotes = {credit("", 19.99)};
    EXPECT_FALSE(sale.fullyCredited(kShop));
    sale.creditNotes = {credit("", 19.997)};
    EXPECT_TRUE(sale.fullyCredited(kShop));

    sale.lines[0].qty = 3;
    sale.creditNotes = {{.lines = {{.qty = 1, .source = 0}, {.qty = 7}}}, {.lines = {{.qty = 0.5, .source = 0}}}};
    EXPECT_EQ(sale.creditableQty(0), 1.5);
    EXPECT_EQ(sale.creditableQty(1), 0);
    EXPECT_EQ(sale.creditableQty(-1), 0);
}

TEST(Money, PurchasesAndOrders) {
    const Purchase purchase{.lines = {{.qty = 2, .unitPrice = 10}}, .currency = "EUR", .rate = 7.46, .taxRate = 25};
    EXPECT_EQ(purchase.totals().net, 16);
    // The gross of 20 in the foreign currency times 7.46 gives 149.2 in the shop's own.
    EXPECT_DOUBLE_EQ(purchase.local().gross, 149.2);
    EXPECT_TRUE(purchase.isForeign("DKK"));
    EXPECT_FALSE(purchase.isForeign("EUR"));
    // Two and two pieces are still to come. The line with 5 received out of 3 counts as 0 and must
    // not lower the others by 2.
    EXPECT_EQ((PurchaseOrder{.lines = {{.qty = 3, .received = 1}, {.qty = 2}, {.qty = 3, .received = 5}}}.outstanding()), 4);
}
