#include <gmock/gmock.h>

#include "link/shop_network.h"
#include "models/format.h"
#include "store/overdrawn.h"
#include "store/takings.h"

// What two PCs did to the same job while they were apart, each on either side once.

namespace {

const LineItem battery{.description = "Battery", .qty = 1, .unitPrice = 30, .itemId = "battery"};

/// The shop as everybody has it before the line breaks: Anna's phone waits for her answer to a quote of 100.
struct Apart : ShopNetwork {
    Apart() : ShopNetwork(1) {
        main->updateSettings([](AppSettings& s) {
            s.technicians = {"Kim"};
            s.defaultTechnician = "Kim";
            s.diagnosisFee = 20;
            s.returnShippingFee = 10;
            s.taxRate = 25;
        });
        main->addPriceItems({{.id = "screen", .name = "Screen", .price = 100, .stock = 10},
                             {.id = "battery", .name = "Battery", .price = 30, .stock = 10}});
        main->upsertCustomer({.id = "anna", .name = "Anna", .address = "Elm Street 1"});
        main->upsertDevice({.id = "phone", .customerId = "anna", .brand = "Acme"});
        job = main->createJob("anna", "phone", "Broken").id;
        main->editJob(job, [](Job& j) { j.checks = {{.key = "m.glass", .label = "Glass"}}; });
        main->addItemToJob(job, "screen");
        main->setStatus(job, JobStatus::awaitingApproval);
    }
    QString job;
};

using Step = void (*)(AppStore&, const QString& job);

// What people do.
void bill(AppStore& s, const QString& job) { s.issueInvoice(job); }
void billTogether(AppStore& s, const QString& job) {  // which takes the main computer
    s.canUseMain() ? void(s.issueCombinedInvoice("anna", {job})) : bill(s, job);
}
void handOver(AppStore& s, const QString& job) { s.handOver(job, Payment{.amount = s.balance(*s.job(job)), .method = "Cash"}); }
void addBattery(AppStore& s, const QString& job) { s.addLine(job, battery); }
void sayYes(AppStore& s, const QString& job) { s.approveQuote(job); }
void sayNo(AppStore& s, const QString& job) { s.declineQuote(job, true); }
void cancel(AppStore& s, const QString& job) { s.setStatus(job, JobStatus::cancelled); }
void sendByPost(AppStore& s, const QString& job) { s.markByPost(job, "Elm Street 1", {}); }
void quoteAgain(AppStore& s, const QString& job) { s.reopenQuote(job); }
void keepFee(AppStore& s, const QString& job) { s.keepAsFee(job, 40); }
void payDeposit(AppStore& s, const QString& job) { s.addPayment(job, {.amount = 40, .method = "Cash"}); }
void payDepositYesterday(AppStore& s, const QString& job) {
    payDeposit(s, job);
    ShopNetwork::now = ShopNetwork::now + std::chrono::hours(24);
}
void closeItsDay(AppStore& s, const QString& job) {  // which takes the main computer
    if (s.canUseMain()) s.closeDay(s.job(job)->payments.first().at, {}, {});
}
void deletePayment(AppStore& s, const QString& job) { s.removePayment(job, s.job(job)->payments.first().id); }
void deleteAnna(AppStore& s, const QString&) { s.deleteCustomer("anna"); }
void deletePhone(AppStore& s, const QString&) { s.deleteDevice("phone"); }
void checkInAgain(AppStore& s, const QString&) { s.addLine(s.createJob("anna", "phone", "Broken again").id, battery); }
void bookVisit(AppStore& s, const QString&) { s.addAppointment(DateTime::now().dayAfter(1), "anna", "phone", 30, "Visit"); }
template <JobStatus status>
void moveTo(AppStore& s, const QString& job) {
    s.setStatus(job, status);
}

double total(const AppStore& s, const QString& job) { return s.job(job)->total(s.settings()); }
bool isLogged(const AppStore& s, const QString& job, const char* text) {
    return std::ranges::any_of(s.job(job)->notes, [&](const NoteEntry& note) { return note.text.contains(text); });
}

struct Pair {
    const char* what;
    Step before;  ///< nullptr: nothing
    Step one, other;
    void (*expect)(const AppStore&, const QString& job);
    bool isAtOnce = false;  ///< with a connection, which some steps need
};

template <int line>
void creditLine(AppStore& s, const QString& job) {
    s.creditJob(job, {.quantities = {{line, 1}}, .restock = {line}, .reason = "Repair not done"});
}

/// What is billed at 100 stays so, and what the other side wanted is told.
template <const char* wish>
void staysBilled(const AppStore& s, const QString& job) {
    EXPECT_EQ(total(s, job), 100);
    EXPECT_FALSE(s.job(job)->invoiceNumber.isEmpty());
    EXPECT_NE(s.job(job)->status, JobStatus::cancelled);
    EXPECT_TRUE(isLogged(s, job, wish)) << wish;
}
/// The deposit of 40 was a slip. A day that was closed stays as it was counted.
void isTakenBackOnce(const AppStore& s, const QString& job) {
    EXPECT_EQ(s.balance(*s.job(job)), 100);
    for (const CashUp& closed : s.cashUps()) EXPECT_EQ(s.takings(closed.day).byMethod, closed.byMethod);
}
constexpr char kBattery[] = "+ Battery 30", kCheaper[] = "+ Screen 80", kNo[] = "Customer said no", kCancelled[] = "Cancelled",
               kShipping[] = "+ Return shipping 10", kTax[] = "7";

const Pair pairs[] = {
    {"billed, and a part added", {}, bill, addBattery, staysBilled<kBattery>},
    {"billed together, and a part added", {}, billTogether, addBattery, staysBilled<kBattery>},
    {"billed, and made cheaper",
     {},
     bill,
     [](AppStore& s, const QString& job) {
         LineItem line = s.job(job)->lineItems.first();
         line.unitPrice = 80;
         s.changeLine(job, s.job(job)->lineItems.first(), line);
     },
     staysBilled<kCheaper>},
    {"billed, and another tax",
     {},
     bill,
     [](AppStore& s, const QString& job) { s.editJob(job, [](Job& j) { j.taxRate = 7; }); },
     staysBilled<kTax>},
    {"billed, and sent by post", {}, bill, sendByPost, staysBilled<kShipping>},
    {"billed, and the customer said no", {}, bill, sayNo, staysBilled<kNo>},
    {"billed, and cancelled", {}, bill, cancel, staysBilled<kCancelled>},
    {"handed over, and cancelled", moveTo<JobStatus::ready>, handOver, cancel, staysBilled<kCancelled>},
    {"handed over, and on the bench", sayYes, handOver, moveTo<JobStatus::ready>,
     [](const AppStore& s, const QString& job) {
         EXPECT_EQ(s.job(job)->status, JobStatus::collected);
         EXPECT_EQ(s.balance(*s.job(job)), 0);
     }},
    {"handed over for nothing, and given a price",
     [](AppStore& s, const QString& job) {
         s.removeLine(job, s.job(job)->lineItems.first());
         s.setStatus(job, JobStatus::ready);
     },
     [](AppStore& s, const QString& job) { s.handOver(job); }, addBattery,
     [](const AppStore& s, const QString& job) {
         EXPECT_TRUE(s.isUnpaid(*s.job(job)));
         EXPECT_EQ(s.revenueSince({}), 0) << "nobody has paid it";
     }},
    {"handed over for nothing, then given a price, and back on the bench",
     [](AppStore& s, const QString& job) {
         s.removeLine(job, s.job(job)->lineItems.first());
         s.setStatus(job, JobStatus::ready);
         s.handOver(job);
     },
     addBattery, moveTo<JobStatus::repairing>,
     [](const AppStore& s, const QString& job) { EXPECT_FALSE(s.isUnpaid(*s.job(job))) << "it isn't done yet"; }},
    {"a day closed, and a payment of it deleted", payDepositYesterday, closeItsDay, deletePayment, isTakenBackOnce},
    {"a payment of a closed day taken back, and deleted", payDepositYesterday,
     [](AppStore& s, const QString& job) { closeItsDay(s, job), deletePayment(s, job); }, deletePayment, isTakenBackOnce},
    {"each credits another line", [](AppStore& s, const QString& job) { addBattery(s, job), bill(s, job); }, creditLine<0>,
     creditLine<1>,
     [](const AppStore& s, const QString& job) {
         EXPECT_FALSE(s.job(job)->linesFrozen()) << "what was credited in full can be done and billed after all";
         EXPECT_TRUE(s.job(job)->lineItems.isEmpty());
     },
     true},
    {"billed by both, by one with a battery",
     {},
     bill,
     [](AppStore& s, const QString& job) { addBattery(s, job), bill(s, job); },
     [](const AppStore& s, const QString& job) {
         EXPECT_EQ(s.job(job)->invoiceNumber, "INV-2026-0001");
         EXPECT_TRUE(isLogged(s, job, total(s, job) == 100 ? "+ Battery 30" : "Invoice"));
     }},

    {"no and yes",
     {},
     sayNo,
     sayYes,
     [](const AppStore& s, const QString& job) {
         const Job& answered = *s.job(job);
         EXPECT_EQ(total(s, job), answered.approved ? 100 : 20);
         EXPECT_EQ(answered.declinedLines.size(), answered.approved ? 0 : 1);
         EXPECT_EQ(answered.status, answered.approved ? JobStatus::repairing : JobStatus::ready);
         EXPECT_TRUE(isLogged(s, job, "said no") && isLogged(s, job, "said yes"));
     }},
    {"no twice",
     {},
     sayNo,
     sayNo,
     [](const AppStore& s, const QString& job) {
         EXPECT_EQ(total(s, job), 20);
         EXPECT_EQ(s.job(job)->declinedLines.size(), 1);
     }},
    {"quoted again twice", sayNo, quoteAgain, quoteAgain,
     [](const AppStore& s, const QString& job) {
         EXPECT_EQ(total(s, job), 100);
         EXPECT_TRUE(s.job(job)->declinedLines.isEmpty());
     }},
    {"no, and a part added",
     {},
     sayNo,
     [](AppStore& s, const QString& job) { sayYes(s, job), addBattery(s, job); },
     [](const AppStore& s, const QString& job) { EXPECT_TRUE(s.job(job)->lineItems.contains(battery)); }},
    {"an agreed fee kept twice", [](AppStore& s, const QString& job) { payDeposit(s, job), cancel(s, job); }, keepFee, keepFee,
     [](const AppStore& s, const QString& job) { EXPECT_EQ(total(s, job), 40); }},
    {"sent by post twice",
     {},
     sendByPost,
     sendByPost,
     [](const AppStore& s, const QString& job) { EXPECT_EQ(total(s, job), 110); }},

    {"a check failed, and described",
     {},
     [](AppStore& s, const QString& job) { s.editJob(job, [](Job& j) { j.checks[0].status = CheckStatus::fail; }); },
     [](AppStore& s, const QString& job) { s.editJob(job, [](Job& j) { j.checks[0].detail = "Left corner"; }); },
     [](const AppStore& s, const QString& job) {
         EXPECT_EQ(s.job(job)->checks[0].status, CheckStatus::fail);
         EXPECT_EQ(s.job(job)->checks[0].detail, "Left corner");
     }},
    {"a receipt printed anew, and the problem worded anew", [](AppStore& s, const QString& job) { s.noteReceiptPrinted(job); },
     [](AppStore& s, const QString& job) { s.noteReceiptPrinted(job); },
     [](AppStore& s, const QString& job) { s.editJob(job, [](Job& j) { j.problem = "Wet"; }); },
     [](const AppStore& s, const QString& job) {
         EXPECT_EQ(s.job(job)->problem, "Wet");
         EXPECT_EQ(s.job(job)->asOf(*s.job(job)->receiptAt()).problem, "Broken") << "whoever printed it last knew no other word";
     }},
    {"a customer deleted, and back with a device",
     {},
     deleteAnna,
     checkInAgain,
     [](const AppStore& s, const QString&) {
         const Customer* anna = s.customer("anna");
         EXPECT_TRUE(anna && anna->address == "Elm Street 1");
     }},
    {"a customer deleted, and a visit booked", {}, deleteAnna, bookVisit, [](const AppStore&, const QString&) {}},
    {"a device deleted, and checked in again", {}, deletePhone, checkInAgain, [](const AppStore&, const QString&) {}},
    {"a bought device given back, and sold",
     [](AppStore& s, const QString&) { s.buyInDevice("phone", "Passport", "Cash", "anna", 0, 25, "used"); },
     [](AppStore& s, const QString&) { s.deletePurchase(s.usedDevices().find("used")->purchaseId); },
     [](AppStore& s, const QString&) { s.sellUsedDevice("used", "Cash", 50); },
     [](const AppStore& s, const QString&) { EXPECT_TRUE(s.purchases().contains(s.usedDevices().find("used")->purchaseId)); }},
    {"a customer deleted, and sold to",
     {},
     deleteAnna,
     [](AppStore& s, const QString&) { s.createSale({{.description = "Cable", .qty = 1, .unitPrice = 5}}, "Cash", "anna"); },
     [](const AppStore& s, const QString&) {
         const Customer* anna = s.customer("anna");  // her job may have brought her back
         EXPECT_EQ(anna ? anna->name : s.sales().at(0).customerName, "Anna");
     }},
    {"a visit cancelled, and moved", bookVisit,
     [](AppStore& s, const QString&) { s.cancelAppointment(s.appointments().at(0).id); },
     [](AppStore& s, const QString&) {
         s.editAppointment(s.appointments().at(0).id, [](Appointment& visit) { visit.at = visit.at.dayAfter(1); });
     },
     [](const AppStore& s, const QString&) {
         const Appointment& visit = s.appointments().at(0);
         const QString last = s.activity().last().text;
         EXPECT_EQ(last.contains("cancelled"), visit.cancelled) << "the last word counts, and the log tells it";
         EXPECT_TRUE(last.startsWith("Appointment") && last.contains(fmtDateTime(visit.at))) << last.toStdString();
     }},
};

void play(const Pair& pair, bool isOneOnMain, bool isOneFirst) {
    SCOPED_TRACE(testing::Message() << pair.what
                                    << (isOneOnMain ? ", the first on the main computer" : ", the first on the member")
                                    << (isOneFirst ? "" : ", but later"));
    Apart shop;
    MemberPc& member = *shop.members[0];
    if (pair.before) pair.before(*shop.main.store, shop.job);
    shop.settle();
    if (!pair.isAtOnce) shop.disconnect(member);
    const auto work = [&](Pc& pc, Step step) {
        step(*pc.operator->(), shop.job);
        ShopNetwork::now = ShopNetwork::now + std::chrono::seconds(1);
        &pc == &shop.main ? void(shop.main.publish()) : void(pc.save());  // from now on its edit has its time
        ShopNetwork::now = ShopNetwork::now + std::chrono::hours(1);
    };
    Pc &here = isOneOnMain ? static_cast<Pc&>(shop.main) : member, &there = isOneOnMain ? static_cast<Pc&>(member) : shop.main;
    if (isOneFirst)
        work(here, pair.one), work(there, pair.other);
    else
        work(there, pair.other), work(here, pair.one);
    shop.settle();

    EXPECT_EQ(shop.difference(member), "");
    const AppStore& store = *shop.main.store;
    pair.expect(store, shop.job);
    double screens = 10, batteries = 10;
    for (const Job& job : store.jobs()) {
        EXPECT_TRUE(store.customer(job.customerId));
        EXPECT_TRUE(store.device(job.deviceId));
        for (const LineItem& line : job.lineItems)
            (line.itemId == "screen" ? screens : batteries) -= line.itemId.isEmpty() ? 0 : line.qty;
    }
    for (const Appointment& visit : store.appointments()) EXPECT_TRUE(visit.cancelled || store.customer(visit.customerId));
    EXPECT_EQ(store.item("screen")->stock, screens);
    EXPECT_EQ(store.item("battery")->stock, batteries);
}

TEST(WorkedApart, WhatPeopleMeantCounts) {
    for (const Pair& pair : pairs)
        for (const bool isOneOnMain : {true, false})
            for (const bool isOneFirst : {true, false}) play(pair, isOneOnMain, isOneFirst);
}

TEST(WorkedApart, WhatWasSpentTwiceIsTold) {
    Apart shop;
    MemberPc& member = *shop.members[0];
    const QString card = shop.main->sellGiftCard("Cash", 60).code, other = shop.main->createJob("anna", "phone", "Wet").id;
    shop.main->addItemToJob(other, "screen");
    const Sale sale = shop.main->createSale({{.description = "Cable", .qty = 1, .unitPrice = 79.2}}, "Cash");
    const QString billed = shop.main->createJob("anna", "phone", "Loud").id;
    shop.main->addLine(billed, {.description = "Cleaning", .qty = 1, .unitPrice = 40});
    const double paid = shop.main->balance(*shop.main->job(billed));
    shop.main->handOver(billed, Payment{.amount = paid, .method = "Cash"});
    shop.settle();
    const CreditRequest all{.quantities = {{0, 1}}, .reason = "Broken", .settlement = Settlement::refund};
    for (AppStore* store : {shop.main.store.get(), member.store.get()}) {
        CreditRequest request = all;
        request.id = newId();
        store->creditSale(sale.id, request);
        request.id = newId();
        store->creditJob(billed, request);
    }
    shop.disconnect(member);
    shop.main->payWithGiftCard(shop.job, card);
    member->payWithGiftCard(other, card);
    shop.settle();

    EXPECT_EQ(shop.difference(member), "");
    const QList<Overdrawn> overdrawn = overdrawnIn(*member.store);
    ASSERT_EQ(overdrawn.size(), 3);
    EXPECT_EQ(overdrawn[0].amount, 60);
    EXPECT_DOUBLE_EQ(overdrawn[1].amount, 79.2);
    EXPECT_DOUBLE_EQ(overdrawn[2].amount, paid);
    for (const Overdrawn& one : overdrawn) {
        const auto tells = [&](const ActivityEntry& line) { return line.text == one.text(*member.store); };
        EXPECT_EQ(std::ranges::count_if(member->activity(), tells), 1);
    }
}

}  // namespace
