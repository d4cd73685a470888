#include <ranges>

#include "insights/monthly_reports.h"
#include "models/money.h"
#include "store/takings.h"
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

/// An accountant follows a shop for a quarter of a year with a pencil: plain sums of what was billed, paid, bought and put on
/// the shelf, day by day. The tax is 25 %, so a fifth of what customers pay.
class Accountant : public StoreTest, protected Chance {
protected:
    struct Repair {
        QString id;
        double total, owed;
        DateTime at;
        bool byMoney = true, wasCredited = false, isCheaper = false;
    };

    void begin();
    void doSomething(int what);
    void endDay();
    void compare();

    double price() { return 20 * (1 + below(15)); }
    double toPay(double price) const { return store->settings().pricesIncludeTax ? price : 1.25 * price; }
    QString method() { return oneOf<QString>({"Cash", "Card"}); }
    static DateTime monthOf(DateTime at) { return DateTime::local(at.year(), at.month()); }
    void bill(double total, double sign = 1) {
        turnover[monthOf(DateTime::now())] += sign * total;
        tax[monthOf(DateTime::now())] += sign * total / 5;
    }
    void take(const QString& method, double paid, DateTime at = DateTime::now()) { money[at.startOfDay()][method] += paid; }
    QHash<int, double> allLines(const QString& jobId) const {
        QHash<int, double> all;
        for (int i = 0; i < store->job(jobId)->lineItems.size(); ++i) all[i] = 1;
        return all;
    }
    Repair* someRepair(const std::function<bool(const Repair&)>& suits) {
        for (int tries = 0; tries < 10 && !repairs.isEmpty(); ++tries)
            if (Repair& one = repairs[below(int(repairs.size()))]; suits(one)) return &one;
        return nullptr;
    }

    void repair();
    void sell();
    void payLater(Repair& repair);
    void takePaymentBack(Repair& repair);
    void creditLines(Repair& repair);
    void creditAmount(Repair& repair);
    void billAnew(Repair& repair);
    void repairForNothing();
    void chargeForIt();
    void billTogether();
    void deliver();
    void countTogether();
    void tradePhone();
    void callOff();
    void refundVoucher(Repair& repair);
    void failRepair();
    void forgive(Repair& repair);
    void payAfterAll(Repair& repair);
    std::map<DateTime, double> papers() const;

    QList<Repair> repairs;
    QStringList free;
    QList<std::pair<QString, double>> phones;
    std::map<DateTime, std::map<QString, double>> money;
    std::map<DateTime, double> paidOut, turnover, tax, counted;
    std::map<QString, double> cards;
    double credit = 0;
    int screens = 100, cables = 100;
};

void Accountant::begin() {
    static unsigned seed = unsigned(qEnvironmentVariableIntValue("SHOPS_BEFORE"));
    m_random.seed(++seed);
    setNow(DateTime::local(2026, 1, 5, 12));
    store->updateSettings([](AppSettings& shop) {
        shop.taxRate = 25;
        shop.pricesIncludeTax = seed % 2 == 0;
        shop.cashRounding = shop.cashFloat = 0;
    });
    store->upsertCustomer({.id = "anna", .name = "Anna"});
    store->addPriceItems({{.id = "screen", .name = "Screen", .price = 500, .stock = 100},
                          {.id = "cable", .name = "Cable", .price = 50, .stock = 100}});
}

void Accountant::repair() {
    const double part = price(), labour = price(), total = toPay(part + labour);
    const QString id = store->createJob("anna", {}, "Cracked").id, by = method();
    store->addLine(id, {.description = "Screen", .qty = 1, .unitPrice = part, .itemId = "screen"});
    store->addLine(id, {.description = "Labour", .qty = 1, .unitPrice = labour, .isPart = false});
    store->setStatus(id, JobStatus::ready);
    const bool isPaid = maybe(60);
    store->handOver(id, isPaid ? std::optional(paying(total, by)) : std::nullopt);
    --screens;
    bill(total);
    if (isPaid) take(by, total);
    repairs << Repair{id, total, isPaid ? 0 : total, DateTime::now()};
    if (!isPaid || maybe(90)) return;
    // It was the wrong phone: the money goes back, and comes again with the right customer.
    const CreditRequest all{.quantities = allLines(id), .reason = "Wrong phone", .settlement = Settlement::refund, .refundMethod = by};
    store->creditJob(id, all);
    store->setStatus(id, JobStatus::ready);
    passTime(days(1));
    store->handOver(id, paying(total, "Card"));
    turnover[monthOf(DateTime::now() - days(1))] -= total;
    tax[monthOf(DateTime::now() - days(1))] -= total / 5;
    bill(total);
    take(by, -total, DateTime::now() - days(1));
    take("Card", total);
}

void Accountant::sell() {
    const double one = price();
    const QString by = method();
    const Sale sold = store->createSale({{.description = "Cable", .qty = 2, .unitPrice = one, .itemId = "cable"}}, by);
    cables -= 2;
    bill(toPay(2 * one));
    take(by, toPay(2 * one));
    if (maybe(60)) return;
    // One comes back, or only money: both were too dear.
    passTime(std::chrono::minutes(5));
    CreditRequest request{.reason = "Wrong", .settlement = Settlement::refund, .refundMethod = by};
    const bool comesBack = maybe(50);
    if (comesBack) {
        request.quantities = {{0, 1}};
        request.restock = {0};
        ++cables;
    } else {
        request.amount = 10;
    }
    store->creditSale(sold.id, request);
    bill(comesBack ? toPay(one) : 10, -1);
    take(by, comesBack ? -toPay(one) : -10);
}

void Accountant::payLater(Repair& repair) {
    switch (below(4)) {
        case 0: {  // seen on the account statement days later
            const DateTime day = std::max(repair.at, DateTime::now() - days(below(9)));
            Payment transfer = paying(repair.owed, "Bank transfer");
            transfer.at = day;
            if (counted.contains(day.startOfDay())) {
                Payment cash = transfer;
                cash.method = "Cash";
                EXPECT_THROW(store->addPayment(repair.id, cash), ShopError) << "its drawer was counted";
            }
            store->addPayment(repair.id, transfer);
            take("Bank transfer", repair.owed, day);
            repair.owed = 0;
            break;
        }
        case 1: {
            const QString by = method();
            const double part = std::min(5.0, repair.owed);
            store->addPayment(repair.id, paying(part, by));
            take(by, part);
            repair.owed -= part;
            break;
        }
        case 2: {
            const GiftCard card = store->sellGiftCard("Card", 100);
            take("Card", 100);
            const double paid = std::min(100.0, repair.owed);
            store->payWithGiftCard(repair.id, card.code);
            cards[card.id] = 100 - paid;
            repair.owed -= paid;
            repair.byMoney = false;
            break;
        }
        default: {
            const double paid = std::min(credit, repair.owed);
            store->payWithCredit(repair.id, repair.owed);
            credit -= paid;
            repair.owed -= paid;
            if (paid > 0) repair.byMoney = false;
        }
    }
}

void Accountant::takePaymentBack(Repair& repair) {
    const Payment wrong = store->job(repair.id)->payments.last();
    const bool isCounted = wrong.method == "Cash" && counted.contains(wrong.at.startOfDay());
    store->removePayment(repair.id, wrong.id);
    take(wrong.method, -wrong.amount, isCounted ? DateTime::now() : wrong.at);
    repair.owed += wrong.amount;
    if (isCounted) repair.wasCredited = true;  // its last payment is that entry now
}

void Accountant::creditLines(Repair& repair) {
    const bool comesOut = maybe(50);  // or the screen stays in the phone
    const QString by = method();
    CreditRequest all{.quantities = allLines(repair.id), .reason = "Never worked", .settlement = Settlement::refund, .refundMethod = by};
    if (comesOut) all.restock = {0}, ++screens;
    store->creditJob(repair.id, all);
    bill(repair.total, -1);
    take(by, -repair.total);
    repair.wasCredited = true;
}

void Accountant::creditAmount(Repair& repair) {
    const bool isOwed = repair.owed >= 15, asCredit = !repair.byMoney || maybe(50);
    const QString by = method();
    store->creditJob(repair.id, {.amount = 15, .reason = "Scratch", .settlement = asCredit ? Settlement::credit : Settlement::refund,
                                 .refundMethod = by});
    bill(15, -1);
    repair.total -= 15;  // also when all of it is credited or billed anew later
    repair.isCheaper = true;
    if (isOwed) return void(repair.owed -= 15);
    asCredit ? void(credit += 15) : take(by, -15);
}

void Accountant::billAnew(Repair& repair) {
    store->creditJob(repair.id, {.quantities = allLines(repair.id), .reason = "Typing error", .settlement = Settlement::credit});
    bill(repair.total, -1);
    const LineItem labour = store->job(repair.id)->lineItems.last();
    LineItem right = labour;
    right.unitPrice += 20;
    store->changeLine(repair.id, labour, right);
    store->issueInvoice(repair.id);
    const double more = toPay(20);
    repair.total += more;
    bill(repair.total);
    store->payWithCredit(repair.id, repair.total);
    // What was kept pays all but the difference, which other credit may cover.
    const double fromCredit = std::min(more, credit);
    credit -= fromCredit;
    repair.owed = more - fromCredit;
    repair.byMoney = false;
    repair.wasCredited = true;
}

void Accountant::repairForNothing() {
    const QString id = store->createJob("anna", {}, "Again").id;
    store->addLine(id, {.description = "Screen", .qty = 1, .unitPrice = 0, .itemId = "screen"});
    store->handOver(id);
    --screens;
    free << id;
}

void Accountant::chargeForIt() {
    const QString id = free.takeFirst();
    const LineItem line = store->job(id)->lineItems[0];
    LineItem charged = line;
    charged.unitPrice = 200;
    store->changeLine(id, line, charged);
    EXPECT_TRUE(store->isUnpaid(*store->job(id)));
    passTime(days(1));  // until then it is in no month
    const double total = toPay(200);
    Payment transfer = paying(total, "Bank transfer");
    transfer.at = DateTime::now() - days(below(3));
    store->addPayment(id, transfer);
    take("Bank transfer", total, transfer.at);
    bill(total);
    repairs << Repair{id, total, 0, DateTime::now()};
}

void Accountant::billTogether() {
    QStringList jobs;
    for (const double price : {100.0, 250.0}) {
        jobs << store->createJob("anna", {}, "Tablet").id;
        store->addLine(jobs.last(), {.description = "Labour", .qty = 1, .unitPrice = price, .isPart = false});
        store->setStatus(jobs.last(), JobStatus::collected);
    }
    const QString invoice = store->issueCombinedInvoice("anna", jobs).id;
    const double first = toPay(100), second = toPay(250);
    bill(first + second);
    if (maybe(50)) {  // one was not repaired after all, and only the other is paid
        store->creditJob(jobs[0], {.quantities = {{0, 1}}, .reason = "Not repaired"});
        bill(first, -1);
        store->payCombined(invoice, paying(second, "Bank transfer"));
        return take("Bank transfer", second);
    }
    store->payCombined(invoice, paying(first + second, "Bank transfer"));
    take("Bank transfer", first + second);
    if (maybe(50)) return;
    // Paid already: what the one gets back may be kept.
    store->creditJob(jobs[1], {.quantities = {{0, 1}}, .reason = "Never worked", .settlement = Settlement::credit});
    bill(second, -1);
    credit += second;
}

void Accountant::deliver() {
    const double cost = 20 * (1 + below(9));
    const int units = 1 + below(6);
    const bool isReturn = maybe(30), inCash = maybe(30);
    const int came = isReturn ? -units : units;
    // An invoice counts in the month of its date, whenever it is entered.
    const DateTime at = std::max(DateTime::now() - days(maybe(50) ? below(20) : 0), DateTime::local(2026, 1, 5));
    store->savePurchase({.date = at,
                         .supplier = "Parts",
                         .lines = {{.description = "Screen", .qty = double(came), .unitPrice = cost, .itemId = "screen"}},
                         .taxRate = 25,
                         .amountsIncludeTax = false,
                         .method = inCash ? "Cash" : "Bank transfer"});
    if (maybe(20)) return store->deletePurchase(store->purchases().last().id);  // entered twice
    screens += came;
    tax[monthOf(at)] -= came * cost / 4;
    // What was counted had the cash in it still.
    if (inCash) paidOut[(counted.contains(at.startOfDay()) ? DateTime::now() : at).startOfDay()] += came * cost * 1.25;
}

void Accountant::countTogether() {
    const PriceItem seen = *store->item("cable");
    const int lost = below(3);
    store->applyStocktake({{"cable", seen.stock - lost}});
    cables -= lost;
    sell();
    const PriceItem& now = *store->item("cable");
    store->applyStocktake({{"cable", now.sinceCount(seen.stock - lost, seen.byDocuments())}});
}

void Accountant::tradePhone() {
    if (phones.isEmpty() || maybe(50)) {
        const Device phone{.customerId = "anna", .model = "Pocket"};
        const double price = this->price();
        const bool inCredit = maybe(40);
        store->upsertDevice(phone);
        const QString method = inCredit ? store->settings().creditMethod : QString("Cash");
        phones.emplace_back(store->buyInDevice(phone.id, "Passport", method, "anna", 0, price).id, price);
        inCredit ? credit += price : paidOut[DateTime::now().startOfDay()] += price;
        return;
    }
    auto [id, cost] = phones.takeFirst();
    const double price = this->price();
    if (maybe(40)) {  // typed wrongly, and taken back
        const Sale wrong = store->sellUsedDevice(id, "Cash", 10 * price);
        store->creditSale(wrong.id, {.quantities = {{0, 1}}, .restock = {0}, .reason = "Wrong price", .settlement = Settlement::refund,
                                     .refundMethod = "Cash"});
        const QString deviceId = store->usedDevices().find(id)->deviceId;
        const QList<const UsedDevice*> inStock = store->usedInStock();
        id = (*std::ranges::find(inStock, deviceId, &UsedDevice::deviceId))->id;
    }
    store->sellUsedDevice(id, "Card", price);
    take("Card", price);
    tax[monthOf(DateTime::now())] += std::max(0.0, price - cost) / 5;
}

/// After a deposit, of which the shop keeps a part for its work.
void Accountant::callOff() {
    const QString id = store->createJob("anna", {}, "Too dear").id, by = method(), back = method();
    store->addLine(id, {.description = "Screen", .qty = 1, .unitPrice = price(), .itemId = "screen"});
    store->approveQuote(id);
    store->addPayment(id, paying(100, by));
    take(by, 100);
    endDay();
    passTime(days(1));
    store->setStatus(id, JobStatus::cancelled);
    const bool keepsFee = maybe(50);
    if (keepsFee) store->keepAsFee(id, 60);
    store->giveBack(id, keepsFee ? 40 : 100, back);
    take(back, keepsFee ? -40 : -100);
    if (!keepsFee) return;
    store->handOver(id);
    bill(60);
}

/// What a gift card or credit paid never leaves the drawer.
void Accountant::refundVoucher(Repair& repair) {
    const Job& job = *store->job(repair.id);
    const double inMoney = store->moneyPaid(job), all = repair.total;
    CreditRequest request{.quantities = allLines(job.id), .reason = "Never worked", .settlement = Settlement::refund, .refundMethod = "Cash"};
    store->creditJob(repair.id, request);
    bill(all, -1);
    take("Cash", -inMoney);
    credit += all - inMoney;
    repair.wasCredited = true;
}

/// Billed and paid in advance, and then it couldn't be done.
void Accountant::failRepair() {
    const double part = price(), labour = price(), total = toPay(part + labour);
    const QString id = store->createJob("anna", {}, "Wet").id, by = method(), back = method();
    store->addLine(id, {.description = "Screen", .qty = 1, .unitPrice = part, .itemId = "screen"});
    store->addLine(id, {.description = "Labour", .qty = 1, .unitPrice = labour, .isPart = false});
    store->setStatus(id, JobStatus::ready);
    store->issueInvoice(id);
    store->addPayment(id, paying(total, by));
    bill(total);
    take(by, total);
    endDay();
    passTime(days(1));
    CreditRequest all{
        .quantities = allLines(id), .reason = "Repair not done", .settlement = Settlement::refund, .refundMethod = back};
    maybe(50) ? void(all.restock = {0}) : void(--screens);  // it broke as it was built in
    store->creditJob(id, all);
    bill(total, -1);
    take(back, -total);
    store->handOver(id);
    EXPECT_EQ(store->job(id)->invoiceNumber, "");
    EXPECT_FALSE(store->warrantyEnd(*store->job(id)));
}

/// The customer keeps the repair, for nothing.
void Accountant::forgive(Repair& repair) {
    const QString by = method();
    const auto warranty = store->warrantyEnd(*store->job(repair.id));
    store->creditJob(
        repair.id,
        {.quantities = allLines(repair.id), .reason = "Goodwill", .settlement = Settlement::refund, .refundMethod = by});
    bill(repair.total, -1);
    take(by, -repair.total);
    EXPECT_EQ(store->warrantyEnd(*store->job(repair.id)), warranty);
    repair.wasCredited = true;
}

/// A debt that was given up.
void Accountant::payAfterAll(Repair& repair) {
    store->creditJob(repair.id, {.quantities = allLines(repair.id), .reason = "Never pays", .settlement = Settlement::refund});
    bill(repair.total, -1);
    repair.owed = 0;
    repair.wasCredited = true;
    if (maybe(50)) return;
    endDay();
    passTime(days(1));
    store->addPayment(repair.id, paying(repair.total, "Bank transfer"));
    take("Bank transfer", repair.total);
    EXPECT_TRUE(store->job(repair.id)->isPaidAfterAll(store->settings()));
    store->issueInvoice(repair.id);
    bill(repair.total);
    repair.wasCredited = false;
}

/// Turnover as the papers add up, also those of invoices that were withdrawn.
std::map<DateTime, double> Accountant::papers() const {
    std::map<DateTime, double> months;
    const AppSettings& settings = store->settings();
    for (const Job& job : store->jobs()) {
        for (const CreditedInvoice& invoice : job.creditedInvoices)
            months[monthOf(invoice.date)] += job.asBilledOn(invoice, settings).total(settings);
        if (job.invoiceDate) months[monthOf(*job.invoiceDate)] += job.total(settings);
        for (const CreditNote& note : job.creditNotes) months[monthOf(note.date)] -= note.total(settings);
    }
    for (const Sale& sale : store->sales()) {
        if (sale.marginScheme) continue;
        months[monthOf(sale.at)] += sale.totals().gross;
        for (const CreditNote& note : sale.creditNotes) months[monthOf(note.date)] -= note.total(settings);
    }
    return months;
}

void Accountant::doSomething(int what) {
    const auto owes = [](const Repair& one) { return one.owed > 0; };
    const auto isPaid = [](const Repair& one) { return one.owed == 0 && one.byMoney && !one.wasCredited; };
    const auto mayRemove = [=](const Repair& one) { return isPaid(one) && !one.isCheaper; };
    const auto hasGoodwill = [](const Repair& one) {
        return (one.owed == 0 || one.owed >= 15) && one.total > 15 && !one.wasCredited;
    };
    const auto owesAll = [](const Repair& one) { return one.owed > 0 && one.owed == one.total && !one.wasCredited; };
    const auto byVoucher = [](const Repair& one) { return one.owed == 0 && !one.byMoney && !one.wasCredited; };
    const auto with = [this](Repair* repair, void (Accountant::*act)(Repair&)) {
        if (repair) (this->*act)(*repair);
    };
    switch (what) {
        case 0:
        case 1:
        case 2: return repair();
        case 3:
        case 4: return sell();
        case 5:
        case 6: return with(someRepair(owes), &Accountant::payLater);
        case 7: return with(someRepair(mayRemove), &Accountant::takePaymentBack);
        case 8: return with(someRepair(isPaid), &Accountant::creditLines);
        case 9: return with(someRepair(hasGoodwill), &Accountant::creditAmount);
        case 10: return with(someRepair(isPaid), &Accountant::billAnew);
        case 11: return repairForNothing();
        case 12: return free.isEmpty() ? void() : chargeForIt();
        case 13: return billTogether();
        case 14: return deliver();
        case 15: return countTogether();
        case 16: return callOff();
        case 17: return with(someRepair(byVoucher), &Accountant::refundVoucher);
        case 18: return failRepair();
        case 19: return with(someRepair(isPaid), &Accountant::forgive);
        case 20: return with(someRepair(owesAll), &Accountant::payAfterAll);
        default: return tradePhone();
    }
}

void Accountant::endDay() {
    const DateTime day = DateTime::now().startOfDay();
    if (!counted.contains(day) && maybe(80)) counted[day] = store->closeDay(day, {}, {}).expectedCash;
}

void Accountant::compare() {
    EXPECT_EQ(store->item("screen")->stock, screens);
    EXPECT_EQ(store->item("cable")->stock, cables);
    EXPECT_NEAR(store->customer("anna")->credit, credit, 0.005);
    for (const GiftCard& card : store->giftCards()) EXPECT_NEAR(card.balance, cards[card.id], 0.005);
    EXPECT_NEAR(store->outstanding(), sumOf(repairs, &Repair::owed), 0.005);
}

TEST_F(Accountant, FindsAQuarterAsThePencilHasIt) {
    begin();
    const DateTime end = DateTime::local(2026, 4, 1);
    while (DateTime::now() < end && !HasFailure()) {
        for (int things = 1 + below(5); things > 0 && !HasFailure(); --things) {
            const int what = below(23);
            SCOPED_TRACE(DateTime::now().toIso().toStdString() + ", " + std::to_string(what));
            doSomething(what);
            compare();
            passTime(std::chrono::minutes(10));
        }
        endDay();
        setNow(DateTime::now().startOfDay().dayAfter(1) + std::chrono::hours(12));
    }
    for (DateTime day = DateTime::local(2026, 1, 5); day < DateTime::now(); day = day.dayAfter(1)) {
        SCOPED_TRACE(day.toIso().toStdString());
        const DayTakings taken = store->takings(day);
        for (const QString method : {"Cash", "Card", "Bank transfer"})
            EXPECT_NEAR(taken.byMethod.value(method), money[day][method], 0.005) << method.toStdString();
        EXPECT_NEAR(taken.expectedCash(0), money[day]["Cash"] - paidOut[day], 0.005);
        if (counted.contains(day)) EXPECT_NEAR(taken.expectedCash(0), counted[day], 0.005) << "it was counted";
    }
    std::map<DateTime, double> uncounted;
    for (const auto& [day, taken] : money)
        if (day >= counted.begin()->first && day < DateTime::now().startOfDay() && !counted.contains(day))
            uncounted[day] += taken.contains("Cash") ? taken.at("Cash") : 0;
    for (const auto& [day, paid] : paidOut)
        if (day >= counted.begin()->first && !counted.contains(day)) uncounted[day] -= paid;
    std::erase_if(uncounted, [](const auto& day) { return sameMoney(day.second, 0); });
    EXPECT_EQ(store->uncountedCash(), uncounted);
    for (const int month : {1, 2, 3, 4}) {
        const DateTime from = DateTime::local(2026, month);
        const BusinessReport report = BusinessReport::build(*store, from, DateTime::local(2026, month + 1));
        EXPECT_NEAR(report.gross(), turnover[from], 0.005) << month;
        EXPECT_NEAR(papers()[from], turnover[from], 0.005) << month;
        EXPECT_NEAR(report.taxToPay(), tax[from], 0.005) << month;
        double received = 0;
        for (const auto& [day, taken] : money)
            if (monthOf(day) == from) received += sumOf(std::views::values(taken));
        EXPECT_NEAR(report.received(), received, 0.005) << month;
    }
}

}  // namespace
