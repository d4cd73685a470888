/*
 * Puts random and systematic shop work through a store and reads the printed invoice back as text,
 * so that paper, books and report can be held against each other. PrintedInvoice sorts the amounts
 * of the PDF by the words at the start of their lines; check() then adds them up and compares the
 * result with the store's balance. repair() does one random step with a job and may throw when the
 * store refuses it, which the caller has to catch. The later tests fix single sequences and go
 * through combinations of jobs on a shared invoice.
 */
#include <QRegularExpression>

#include "insights/business_report.h"
#include "models/money.h"
#include "reports/job_documents.h"
#include "reports/sale_documents.h"
#include "support/chance.h"
#include "support/pdf.h"
#include "support/store_fixture.h"

using namespace std::chrono_literals;

namespace {

/// The amounts of an invoice as a reader with a pencil finds them.
struct PrintedInvoice {
    double lines = 0;                ///< with what they were rounded by
    double net = 0, tax = 0, total = 0;
    double paid = 0, credited = 0;   ///< what the rows below each heading come to
    double due = 0;                  ///< below zero: to give back
    QStringList pages;

    explicit PrintedInvoice(const QByteArray& pdf) : pages(pagesOf(pdf)) {
        for (const QString& page : pages)
            for (const QString& line : page.split('\n')) read(line.simplified());
    }

private:
    // Puts the amount of one line into one of the sums. A "Job total" is left out, as it would
    // count the rows above it again; VAT lines are added up, since there may be more than one.
    void read(const QString& line) {
        // Takes the last amount of a line, as € has to end it: in a row with a unit price and a
        // sum, only the sum counts. Dots are for thousands, and the part after the comma may be
        // missing when the currency is shown without decimals.
        static const QRegularExpression money("(-?[\\d.]+(?:,\\d\\d)?) ?€$");
        if (line.startsWith("PAYMENTS RECEIVED")) m_part = payments;
        if (line.startsWith("CREDIT NOTES")) m_part = credits;
        const auto found = money.match(line);
        if (!found.hasMatch()) return;
        const double amount = parseNum(found.captured(1));
        // These closing lines are asked for first: they can stand below the payments, where any
        // other amount is taken for a payment or a credit. What is to be given back is printed
        // without a sign, so 10,00 becomes -10.
        if (line.startsWith("Amount due") || line.startsWith("Paid in full"))
            due = amount;
        else if (line.startsWith("To give back"))
            due = -amount;
        else if (m_part != work)
            (m_part == payments ? paid : credited) += amount;
        else if (line.startsWith("Net ") || line.startsWith("Subtotal "))
            net = amount;
        else if (line.startsWith("VAT "))
            tax += amount;
        else if (line.startsWith("Total "))
            total = amount;
        else if (!line.startsWith("Job total"))
            lines += amount;
    }
    enum { work, payments, credits } m_part = work;
};

class PapersAddUp : public StoreTest, protected Chance {
protected:
    PapersAddUp() {
        store->updateSettings([](AppSettings& shop) {
            shop.businessName = "Nordlys";
            shop.language = "en";
        });
        store->upsertCustomer({.id = "anna", .name = "Anna"});
    }

    QString newJob() { return store->createJob("anna", {}, "Broken").id; }
    void add(const QString& job, double price, double qty = 1) {
        store->addLine(job, {.description = "Work", .qty = qty, .unitPrice = price});
    }
    const Job& job(const QString& id) const { return *store->job(id); }
    PrintedInvoice invoiceOf(const QString& id) { return PrintedInvoice(JobDoc(JobDoc::invoice).finish(*store, job(id)).pdf()); }

    /// What the books say is due on the paper that this job's invoice is.
    double dueInBooks(const QString& id) const { return store->invoiceBalance(job(id)); }
    // Net and tax have to make the total, or come to 0 when the paper names no tax. The rows add
    // up to the total if prices include tax, else to the net. Credits are printed below zero, so a
    // total of 100, payments of 40 and a credit of -20 leave 40 due.
    void check(const QString& id) {
        const PrintedInvoice paper = invoiceOf(id);
        const bool namesTax = store->settings().showsTax(job(id).totals(store->settings()).rate);
        EXPECT_NEAR(paper.net + paper.tax, namesTax ? paper.total : 0, 1e-6);
        const bool withTax = std::abs(paper.lines - paper.total) < 1e-6, withoutTax = std::abs(paper.lines - paper.net) < 1e-6;
        EXPECT_TRUE(withTax || withoutTax) << paper.lines;
        EXPECT_NEAR(paper.total - paper.paid + paper.credited, paper.due, 1e-6);
        EXPECT_NEAR(paper.due, dueInBooks(id), 1e-6);
        if (HasFailure()) ADD_FAILURE() << paper.pages.join('\n').toStdString();
    }

    /// Does something with a job, or throws what refuses it, and returns the job's id.
    QString repair();
};

QString PapersAddUp::repair() {
    const double prices[] = {49.95, 10.02, 0.35, 12.345, 99.995, 3.333, 149.7};
    const auto price = [&] { return prices[below(int(std::size(prices)))]; };
    // A part, a little too much, or just what is due: for 60 that is 20, 65 or 60, before
    // payable() is applied.
    const auto amountOf = [&](double due) { return store->payable(maybe(40) ? due / 3 : maybe(10) ? due + 5 : due); };
    const QString method = oneOf<QString>({"Cash", "Card", "Card", "Customer credit"});
    const QString id = maybe(8) || store->jobs().isEmpty() ? newJob() : oneOf(store->jobs()).id;
    const double owed = std::max(0.0, job(id).balance(store->settings()));
    // Of the numbers 0 to 12 three add a line, so that jobs have something to bill, and 12 falls
    // to the default, a change of status.
    switch (below(13)) {
        case 0:
        case 1:
        case 2:
            add(id, maybe(10) ? -price() / 10 : price(), oneOf({1., 1., 2., 0.5, 0.25, 1.75}));
            break;
        case 3:
            store->markByPost(id, "Havnegade 12", {});
            break;
        case 4:
            store->markQuoteSent(id);
            store->declineQuote(id, maybe(50));
            break;
        case 5:
            store->issueInvoice(id);
            break;
        case 6: {
            QStringList jobs;
            for (const Job* open : store->invoiceableJobs("anna")) jobs << open->id;
            store->issueCombinedInvoice("anna", jobs);
            break;
        }
        case 7:
            store->addPayment(id, paying(store->payableIn(method, amountOf(owed)), method));
            break;
        case 8:
            if (const CombinedInvoice* shared = store->combinedInvoiceOf(job(id)))
                store->payCombined(shared->id,
                                   paying(store->payableIn(method, amountOf(store->invoiceBalance(*shared))), method));
            break;
        case 9:
            store->giveBack(id, amountOf(job(id).returnable(store->settings())), method);
            break;
        case 10: {
            CreditRequest request{.reason = "Complaint", .settlement = oneOf({Settlement::refund, Settlement::credit})};
            if (maybe(30)) request.amount = amountOf(job(id).creditable(store->settings()));
            // Without an amount the request names quantities by the index of the line: all that
            // can still be credited, or a third of it. An amount that came to 0 above ends up here
            // as well.
            for (int i = 0; i < job(id).lineItems.size() && request.amount <= 0; ++i)
                request.quantities[i] = job(id).creditableQty(i) / oneOf({1, 1, 1, 3});
            store->creditJob(id, request);
            break;
        }
        case 11:
            if (!job(id).payments.isEmpty()) store->removePayment(id, job(id).payments[below(int(job(id).payments.size()))].id);
            break;
        default:
            store->setStatus(id, maybe(10) ? JobStatus::cancelled : oneOf({JobStatus::repairing, JobStatus::ready}));
    }
    return id;
}

/// Run it long with --gtest_repeat: each round is another shop.
TEST_F(PapersAddUp, WhateverWasRepairedPaidAndCredited) {
    // Static, so that each repeat in one process goes on to the next seed. Unset, SHOPS_BEFORE
    // counts as 0 and the first shop is 1; to see shop 42 of a failure again, set it to 41.
    static unsigned seed = unsigned(qEnvironmentVariableIntValue("SHOPS_BEFORE"));
    m_random.seed(++seed);
    setNow(DateTime::local(2026, 3, 2, 9));
    store->updateSettings([&](AppSettings& shop) {
        shop.taxRate = oneOf({25., 19., 25.5, 0.});
        shop.pricesIncludeTax = maybe(50);
        shop.currencyDecimals = maybe(20) ? 0 : 2;
        shop.cashRounding = shop.currencyDecimals == 0 ? 5 : oneOf({0., 0.05, 0.5});
        shop.diagnosisFee = 45;
    });
    for (int i = 0; i < 100 && !HasFailure(); ++i) {
        SCOPED_TRACE(testing::Message() << "shop " << seed << ", step " << i);
        passTime(1min);
        try {
            if (const QString id = repair(); i % 3 == 0 && !job(id).lineItems.isEmpty()) check(id);
        } catch (const std::exception&) {
            // Refused, as it should be.
        }
    }
}

TEST_F(PapersAddUp, AnInvoiceIssuedAgainTellsWhatWentBackForTheFirst) {
    const QString id = newJob();
    add(id, 60);
    store->issueInvoice(id);
    store->addPayment(id, paying(60, "Card"));
    const CreditRequest all{.quantities = {{0, 1}}, .reason = "Wrong price", .settlement = Settlement::refund};
    const CreditNote note = store->creditJob(id, all);
    store->issueInvoice(id);
    store->addPayment(id, paying(60, "Card"));
    // Received are 60 + 60, billed are 60: without the 60 that went back, the sums of check()
    // would not meet at 0.
    check(id);
    const QByteArray pdf = JobDoc(JobDoc::invoice).finish(*store, job(id)).pdf();
    keepPages(pdf, "invoice-again");
    EXPECT_EQ(missingIn(linesOf(pdf), {note.number + " · Refunded by Card -60,00 €", "Paid in full. Thank you! 0,00 €"}),
              QStringList());
}

TEST_F(PapersAddUp, ADraftAsksForWhatIsBilledAgain) {
    const QString id = newJob();
    add(id, 60);
    store->handOver(id);
    store->creditJob(id, {.quantities = {{0, 1}}, .reason = "Wrong address"});
    // check() does not fit here, as it wants paper and books to agree. The credited invoice leaves
    // nothing due in the books, while the paper printed now is a draft of the next one and asks
    // for 60 again.
    EXPECT_EQ(dueInBooks(id), 0);
    EXPECT_EQ(invoiceOf(id).due, 60);
}

TEST_F(PapersAddUp, AnInvoiceForLessThanNothingTellsWhatGoesBackAlsoAfterACredit) {
    const QString id = newJob();
    add(id, 60);
    store->issueInvoice(id);
    store->creditJob(id, {.quantities = {{0, 1}}, .reason = "Wrong price"});
    add(id, -70);
    store->issueInvoice(id);
    EXPECT_EQ(dueInBooks(id), -10);
    check(id);
}

/// Paper, books, report and payment name the same cents for jobs of every kind, billed together.
TEST_F(PapersAddUp, HoweverManyJobsAnInvoiceIsFor) {
    // 10.02 with 25 percent is 12.525, and 3.333 times 1.5 is 4.9995: amounts between two cents,
    // where rounding at another place can give another result.
    const struct {
        double price, qty;
        bool inclusive;
    } kinds[] = {{10.02, 1, false}, {9.99, 1, true}, {3.333, 1.5, false}, {12.345, 0.5, true}};
    constexpr int count = int(std::size(kinds));
    // Combinations of up to four; the last kind stands for no job.
    QList<QList<int>> choices;
    // Each index starts at the one before, so no combination comes twice in another order, and a
    // stays below count, so there is at least one job. That makes 69 of them; 0, 0, 4, 4 is two
    // jobs of the first kind.
    for (int a = 0; a < count; ++a)
        for (int b = a; b <= count; ++b)
            for (int c = b; c <= count; ++c)
                for (int d = c; d <= count; ++d) choices << QList<int>{a, b, c, d};

    DateTime day = DateTime::local(2026, 1, 1, 12);
    for (const int decimals : {2, 0}) {
        store->updateSettings([&](AppSettings& shop) {
            shop.currencyDecimals = decimals;
            shop.taxRate = 25;
        });
        for (const QList<int>& chosen : choices) {
            SCOPED_TRACE(testing::Message() << decimals << ": " << chosen[0] << chosen[1] << chosen[2] << chosen[3]);
            // Each invoice gets a day of its own, also across both settings of decimals, so the
            // report of that day holds nothing else.
            setNow(day = day.dayAfter(1));
            QStringList jobs;
            double sum = 0;
            for (const int kind : chosen) {
                if (kind == count) continue;
                jobs << newJob();
                store->editJob(jobs.last(), [&](Job& job) { job.pricesIncludeTax = kinds[kind].inclusive; });
                add(jobs.last(), kinds[kind].price, kinds[kind].qty);
                sum += job(jobs.last()).total(store->settings());
            }
            const CombinedInvoice invoice = store->issueCombinedInvoice("anna", jobs);
            const double total = store->payable(sum);
            EXPECT_DOUBLE_EQ(store->invoiceTotal(invoice), total);
            EXPECT_DOUBLE_EQ(store->invoiceBalance(invoice), total);
            const BusinessReport report = BusinessReport::build(*store, day.startOfDay(), day.dayAfter(1));
            EXPECT_DOUBLE_EQ(report.gross(), total);
            EXPECT_EQ(totalOf(report.taxLines).count(), 1);

            if (day.day() % 6 == 0 || qEnvironmentVariableIsSet("READ_ALL_PAPERS")) {  // which takes half a minute
                const PrintedInvoice paper = invoiceOf(jobs.first());
                EXPECT_NEAR(paper.total, total, 1e-6);
                EXPECT_NEAR(paper.due, total, 1e-6);
                EXPECT_NEAR(paper.net, report.net(), 1e-6);
                EXPECT_NEAR(paper.tax, report.tax(), 1e-6) << paper.pages.join('\n').toStdString();
            }
            store->payCombined(invoice.id, paying(total, "Card"));
            double paid = 0;
            // One payment is divided over the jobs so that each is settled exactly and nothing is
            // booked as rounding; the parts have to add up to the total again.
            for (const QString& id : jobs) {
                EXPECT_EQ(job(id).balance(store->settings()), 0);
                EXPECT_EQ(job(id).payments.size(), 1);
                EXPECT_EQ(job(id).payments.first().rounding, 0);
                paid += job(id).paid();
            }
            EXPECT_NEAR(paid, total, 1e-6);
        }
    }
}

}  // namespace
