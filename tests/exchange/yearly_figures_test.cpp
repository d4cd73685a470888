#include "exchange/spreadsheets.h"
#include "exchange/table_reader.h"
#include "insights/breakdown.h"
#include "insights/monthly_reports.h"
#include "models/format.h"
#include "support/chance.h"
#include "support/store_fixture.h"
#include "util/numbers.h"

namespace {

/// A year as its months, its rankings and the accountant's spreadsheets tell it. --gtest_repeat tries further shops;
/// SHOPS_BEFORE=41 begins with the 42nd.
class YearlyFigures : public StoreTest, protected Chance {
protected:
    double price() { return oneOf({49.95, 10.02, 0.35, 99.99, 3.33, 150.0, 12.345, 1249.0}); }
    QString method() { return oneOf<QString>({"Cash", "Card", "Bank transfer", "Customer credit"}); }
    LineItem line() {
        return {.description = oneOf<QString>({"Screen", "Cable", "Work"}),
                .qty = oneOf({1.0, 1.0, 2.0, 3.0, 0.5, 1.25}),
                .unitPrice = price(),
                .isPart = maybe(60),
                .unitCost = 3.335};
    }
    template <class Document>
    CreditRequest request(const Document& document, const QList<LineItem>& lines) {
        CreditRequest request{.reason = "Wrong", .settlement = oneOf({Settlement::refund, Settlement::credit})};
        if (maybe(40)) request.amount = round2(document.creditable(store->settings()) / oneOf({1, 3}));
        for (int i = 0; i < lines.size(); ++i) request.quantities[i] = maybe(50) ? document.creditableQty(i) : 0.5;
        return request;
    }
    Purchase purchase() {
        Purchase purchase;
        purchase.supplier = oneOf<QString>({"Parts Ltd", "parts ltd", "Post"});
        purchase.category = ExpenseCategory(below(4));
        purchase.lines = {line(), line()};
        purchase.taxRate = 25;
        if (maybe(30)) purchase.currency = "USD", purchase.rate = 6.8765;
        return purchase;
    }
    void step();
    Table sheet(const QString& name) {
        for (const Spreadsheet& sheet : buildSpreadsheets(*store))
            if (sheet.fileName == name) return parseCsv(sheet.csv);
        return {};
    }
    /// What a column comes to in the rows of that year.
    static double sumOf2026(const Table& table, const QString& amounts, const QString& date = "Date",
                            const std::function<bool(const QStringList&)>& counts = {}) {
        double sum = 0;
        for (const QStringList& row : table.sliced(1)) {
            if (!row.value(table[0].indexOf(date)).startsWith("2026") || (counts && !counts(row))) continue;
            const QString amount = row.value(table[0].indexOf(amounts));
            sum += amount.startsWith('-') ? -parseNum(amount.mid(1)) : parseNum(amount);
        }
        return sum;
    }
};

void YearlyFigures::step() {
    const Job job = oneOf(store->jobs());
    const Sale sale = oneOf(store->sales());
    const int what = below(20);
    if (what < 4) {
        const QString id = store->createJob("anna", {}, "Broken").id;
        for (int lines = 0; lines <= below(3); ++lines) store->addLine(id, line());
        if (maybe(50)) store->addPayment(id, paying(20, method()));
    } else if (what < 6) {
        store->issueInvoice(job.id);
    } else if (what < 7) {
        QStringList jobs;
        for (const Job* open : store->invoiceableJobs("anna")) jobs << open->id;
        store->issueCombinedInvoice("anna", jobs.mid(0, 3));
    } else if (what < 9) {
        const double due = store->payable(job.balance(store->settings()));
        if (due > 0) store->handOver(job.id, paying(store->payableIn("Cash", due), "Cash"));
    } else if (what < 11) {
        store->creditJob(job.id, request(job, job.lineItems));
    } else if (what < 15) {
        store->createSale({line(), line()}, method(), "anna");
    } else if (what < 17) {
        store->creditSale(sale.id, request(sale, sale.lines));
    } else if (what < 18) {
        const Device phone{.customerId = "anna", .brand = "Acme"};
        store->upsertDevice(phone);
        store->sellUsedDevice(store->buyInDevice(phone.id, "Passport", "Cash", "anna", 0, price()).id, "Card", price() * 2);
    } else if (what < 19) {
        store->savePurchase(purchase());
    } else {
        store->closeDay(DateTime::now().dayAfter(-below(3)), {}, {});
        store->updateSettings([&](AppSettings& s) { s.taxRate = oneOf({25.0, 19.0, 7.7, 0.0}); });
    }
}

TEST_F(YearlyFigures, AgreeWithEachOther) {
    static unsigned seed = unsigned(qEnvironmentVariableIntValue("SHOPS_BEFORE"));
    m_random.seed(++seed);
    SCOPED_TRACE(seed);
    setNow(DateTime::local(2025, 11, 20, 9));
    store->upsertCustomer({.id = "anna", .name = "Anna"});
    store->updateSettings([&](AppSettings& s) {
        s.taxRate = 25;
        s.pricesIncludeTax = maybe(50);
        s.currencyDecimals = maybe(80) ? 2 : 0;
        s.cashRounding = oneOf({0.0, 0.5, 1.0});
    });
    while (DateTime::now() < DateTime::local(2027, 1, 20)) {
        passTime(std::chrono::hours(1 + below(40)));
        try {
            step();
        } catch (const std::exception&) {  // what can't be done now, such as crediting a job without an invoice
        }
    }

    const DateTime from = DateTime::local(2026, 1), to = DateTime::local(2027, 1);
    const BusinessReport year = BusinessReport::build(*store, from, to);
    const auto inMonths = [&, months = MonthlyReports().of(*store, to.dayAfter(-1), 12)](auto figure) {
        double sum = 0;
        for (const BusinessReport& month : months) sum += std::invoke(figure, month);
        return sum;
    };
    EXPECT_NEAR(year.gross(), inMonths(&BusinessReport::gross), 1e-4);
    EXPECT_NEAR(year.taxToPay(), inMonths(&BusinessReport::taxToPay), 1e-4);
    EXPECT_NEAR(year.received(), inMonths(&BusinessReport::received), 1e-4);
    EXPECT_NEAR(year.result(), inMonths(&BusinessReport::result), 1e-4);
    EXPECT_NEAR(year.partsNet, inMonths(&BusinessReport::partsNet), 1e-4);

    EXPECT_NEAR(year.net() + year.tax(), year.gross(), 1e-4);
    EXPECT_NEAR(year.partsNet + year.labourNet, year.net() + year.marginSalesNet(), 1e-4);
    const auto ranked = [&](BreakdownBy by) {
        double sum = 0;
        for (const RankedRow& row : breakdown(*store, from, to, by)) sum += row.total;
        return sum;
    };
    EXPECT_NEAR(ranked(BreakdownBy::paymentMethod), year.received(), 1e-4);
    EXPECT_NEAR(ranked(BreakdownBy::supplier), year.purchasesNet(), 1e-4);

    const Table jobs = sheet("jobs.csv"), sales = sheet("counter-sales.csv"), credits = sheet("credit-notes.csv");
    const auto isOfJob = [&](const QStringList& row) { return row.value(credits[0].indexOf("Job or receipt")).startsWith("TL"); };
    const auto isMoney = [](const QStringList& row) { return !row.contains("Customer credit"); };
    EXPECT_NEAR(sumOf2026(jobs, "Total", "Invoice date") + sumOf2026(credits, "Total", "Date", isOfJob), year.repairsGross, 1e-4);
    EXPECT_NEAR(sumOf2026(sales, "Total"), year.counterGross + year.marginSales, 1e-4);
    EXPECT_NEAR(sumOf2026(jobs, "VAT", "Invoice date") + sumOf2026(credits, "VAT", "Date", isOfJob) + sumOf2026(sales, "VAT"),
                year.tax(), 1e-4);
    EXPECT_NEAR(sumOf2026(sheet("purchases.csv"), "Net (EUR)"), year.purchasesNet(), 1e-4);
    EXPECT_NEAR(sumOf2026(sheet("payments.csv"), "Amount", "Date", isMoney) + sumOf2026(sales, "Paid", "Date", isMoney) -
                    sumOf2026(credits, "Refunded", "Date", isOfJob),
                year.received(), 1e-4);
}

}  // namespace
