#include "counter_fixture.h"
#include "ui/counter/counter.h"

using namespace ui;

namespace {

class CreditNotes : public CounterTest {
protected:
    CreditNotes() { showDesk(); }
    void credit(Credited of) { start(open(of)); }
    Task<> open(Credited of) { issued = co_await showCreditNoteSheet(&desk, of); }

    std::optional<CreditNote> issued;
};

TEST_F(CreditNotes, aReturnAtTheCounter) {
    const Sale sold = addSale({{.description = "USB-C cable", .qty = 3, .unitPrice = 99.95, .itemId = "cable"},
                               {.description = "Cleaning", .qty = 1, .unitPrice = 200, .isPart = false}},
                              "Cash");
    EXPECT_EQ(stock("cable"), 7);
    credit({.saleId = sold.id});
    EXPECT_TRUE(shows("Corrects " + sold.number + ". The original stays as it is."));
    type("Or write the reason", "50");  // meant as the amount
    EXPECT_TRUE(shows("Choose or write a reason."));
    EXPECT_FALSE(isEnabled("Issue credit note"));
    EXPECT_FALSE(shows("Fewer"));
    click("Choose lines");
    EXPECT_TRUE(shows("Tick what is credited."));
    EXPECT_FALSE(isEnabled("Issue credit note"));
    click("USB-C cable");
    click("Fewer");
    EXPECT_TRUE(shows("Credit 199,90 kr."));
    EXPECT_TRUE(shows("Cash  200,00 kr."));
    click("Part returned");
    picture("credit_sale");
    click("Issue credit note");
    ASSERT_TRUE(issued);
    EXPECT_EQ(issued->refundAmount, 200) << "in half kroner";
    EXPECT_EQ(issued->refundMethod, "Cash");
    EXPECT_EQ(stock("cable"), 9);
    EXPECT_TRUE(shows("Credit note " + issued->number + " issued. Give back 200,00 kr. (Cash)."));
    click("Print");
    EXPECT_EQ(printer.asked, QStringList{"Credit_note_" + issued->number + ".pdf"});

    credit({.saleId = sold.id});
    EXPECT_TRUE(shows("Credit 299,95 kr.")) << "what is left";
    click("Cancel");
    EXPECT_EQ(sale(sold.id).creditNotes.size(), 1);
}

TEST_F(CreditNotes, askHowMoneyGoesBackWhereItsWayToPayIsGone) {
    const Sale sold = addSale({{.description = "Cleaning", .qty = 1, .unitPrice = 200, .isPart = false}}, "Card");
    store->updateSettings([](AppSettings& s) { s.paymentMethods = {"Cash", "Debit card"}; });
    credit({.saleId = sold.id});
    click("Part returned");
    EXPECT_TRUE(shows("Choose how the money goes back."));
    EXPECT_FALSE(isEnabled("Issue credit note"));
    click("Debit card");
    click("Issue credit note");
    ASSERT_TRUE(issued);
    EXPECT_EQ(issued->refundMethod, "Debit card");
}

TEST_F(CreditNotes, ofWhatIsScanned) {
    credit({.saleId = addSale({{.description = "USB-C cable", .qty = 3, .unitPrice = 99.95, .itemId = "cable"},
                               {.description = "Cleaning", .qty = 1, .unitPrice = 200, .isPart = false}},
                              "Card")
                          .id});
    for (const char* sum : {"Credit 99,95 kr.", "Credit 199,90 kr."}) {
        drive::scan(desk, "5701234567899");
        EXPECT_TRUE(shows(sum)) << sum;
    }
    drive::scan(desk, "GL-7");
    EXPECT_TRUE(shows("GL-7: No matches."));
    EXPECT_TRUE(shows("Credit 199,90 kr."));
    click("Cancel");

    const LineItem cable{.description = "USB-C cable", .qty = 1, .unitPrice = 99.95, .itemId = "cable"};
    credit({.saleId = addSale({cable, cable, {.description = "Cleaning", .qty = 1, .unitPrice = 200}}, "Card").id});
    for (int i = 0; i < 3; ++i) drive::scan(desk, "5701234567899");
    EXPECT_TRUE(shows("Credit 199,90 kr.")) << "two lines of one article, each once";
    EXPECT_TRUE(shows("5701234567899: No matches.")) << "nor was a third one sold";
}

/// A receipt that waits for its number comes, whatever the next customer needs meanwhile.
TEST_F(CreditNotes, andReceiptsArePrintedThoughTheirDialogIsClosed) {
    struct Member : MemberClient {
        QString nextTempNumber() override { return "T-1"; }
        bool mainReachable() const override { return true; }
    } member;
    store->setMemberClient(&member);
    const Sale sold = addSale({{.description = "Cleaning", .qty = 1, .unitPrice = 200}});
    start(showSaleDone(&desk, sold.id));
    click("Print receipt");
    click("Done");
    EXPECT_EQ(printer.asked, QStringList());
    store->editRecords([&](ShopData& data) { data.sales.edit(sold.id)->number = "R-7"; });
    store->arrived();
    EXPECT_TRUE(drive::waitUntil([&] { return printer.asked.size() == 1; }));
    store->setMemberClient(nullptr);
}

TEST_F(CreditNotes, andReceiptsLeaveTheNextEnterToDone) {
    start(showSaleDone(&desk, addSale({{.description = "Cleaning", .qty = 1, .unitPrice = 200}}).id));
    click("Print receipt");
    drive::look();
    drive::press(desk, Qt::Key_Return);
    EXPECT_EQ(printer.asked.size(), 1);
    EXPECT_FALSE(shows("Print receipt"));
}

TEST_F(CreditNotes, theWholeInvoiceAfterAnAmount) {
    store->updateSettings([](AppSettings& s) { s.pricesIncludeTax = false; });
    const QString id = addJob(85.98);  // 107.475 with tax
    store->issueInvoice(id);
    store->addPayment(id, {.amount = 50, .method = "Card"});
    store->creditJob(id, {.amount = 7.48, .reason = "Late"});
    credit({.jobId = id});
    EXPECT_TRUE(shows("Earlier credit notes already cover part of this. Credits the 100,00 kr. that is left."));
    EXPECT_TRUE(shows("50,00 kr. to give back"));
    click("Goodwill");
    EXPECT_TRUE(shows("Choose how the money goes back."));
    click("Keep as credit for Anna Berg");
    picture("credit_job");
    QWidget* button = drive::find(desk, "Issue credit note");
    QTest::mouseClick(button, Qt::LeftButton);
    QTest::mouseClick(button, Qt::LeftButton);
    drive::settle();
    ASSERT_TRUE(issued);
    EXPECT_EQ(job(id).creditNotes.size(), 2);
    EXPECT_TRUE(job(id).invoiceNumber.isEmpty()) << "nothing of it is left";
    EXPECT_EQ(store->customer("anna")->credit, 50);
}

TEST_F(CreditNotes, anAmountUpToWhatIsLeft) {
    store->updateSettings([](AppSettings& s) { s.pricesIncludeTax = false; });
    const QString id = addJob(85.98);
    store->issueInvoice(id);
    const struct {
        const char* amount;
        bool tooMuch, offered;
    } cases[] = {{"0", false, false}, {"107,49", true, false}, {"107,48", false, true}, {"10", false, true}};
    credit({.jobId = id});
    click("An amount");
    EXPECT_EQ(desk.focusWidget(), drive::findField(desk, "Amount incl. VAT"));
    type("Or write the reason", "Scratches");
    for (const auto& c : cases) {
        type("Amount incl. VAT", c.amount);
        EXPECT_EQ(shows("Up to 107,48 kr. is left to credit."), c.tooMuch) << c.amount;
        EXPECT_EQ(isEnabled("Issue credit note"), c.offered) << c.amount;
    }
    EXPECT_TRUE(shows("10,00 kr. comes off what Anna Berg owes."));
    type("Amount incl. VAT", "107,48");
    click("Issue credit note");
    ASSERT_TRUE(issued);
    EXPECT_TRUE(job(id).invoiceNumber.isEmpty());
}

TEST_F(CreditNotes, aWrongPriceIsMostlyWrongByAnAmount) {
    const Sale sold = addSale({{.description = "USB-C cable", .qty = 1, .unitPrice = 99.95, .itemId = "cable"}});
    credit({.saleId = sold.id});
    click("Wrong price");
    drive::settle();
    picture("credit_wrong_price");
    EXPECT_EQ(desk.focusWidget(), drive::findField(desk, "Amount incl. VAT"));
    EXPECT_TRUE(shows("Enter more than 0"));
    click("Part returned");
    EXPECT_TRUE(isEnabled("Issue credit note")) << "of the whole sale again";
    click("Wrong price");
    type("Amount incl. VAT", "10");
    EXPECT_TRUE(shows("Credit 10,00 kr."));
    click("Whole sale");
    click("Issue credit note");
    ASSERT_TRUE(issued);
    EXPECT_EQ(issued->total(store->settings()), 99.95);
    EXPECT_EQ(stock("cable"), 10) << "until it is rung up anew";
}

TEST_F(CreditNotes, tellWhatGoesBackAsCredit) {
    store->sellGiftCard("Card", 90);
    const QString id = addJob(100);
    store->issueInvoice(id);
    store->payWithGiftCard(id, store->giftCards().at(0).code);
    store->addPayment(id, {.amount = 10, .method = "Cash"});
    credit({.jobId = id});
    click("Repair not done");
    click("Refund now");
    EXPECT_FALSE(shows("Customer credit"));
    EXPECT_TRUE(shows("90,00 kr. was paid with credit or a gift card. It is kept as credit for Anna Berg."));
    picture("credit_mixed");
    click("Issue credit note");
    ASSERT_TRUE(issued);
    EXPECT_TRUE(shows("Credit note " + issued->number +
                      " issued. Give back 10,00 kr. (Cash). 90,00 kr. is kept as credit for Anna Berg."));
}

TEST_F(CreditNotes, keepTheInputWhenRefused) {
    const Sale sold = addSale({{.description = "Cable", .qty = 1, .unitPrice = 100}});
    credit({.saleId = sold.id});
    type("Or write the reason", "Broken");
    store->creditSale(sold.id, {.amount = 30, .reason = "Late", .settlement = Settlement::refund});  // at the other till
    drive::settle();
    EXPECT_TRUE(shows("Credit 70,00 kr."));
    click("Choose lines");
    EXPECT_TRUE(shows("Credit 70,00 kr.")) << "all that is left of the lines is all that is left of the sum";
    click("Whole sale");

    loseTheData();
    click("Issue credit note");
    EXPECT_FALSE(ended);
    EXPECT_EQ(sale(sold.id).creditNotes.size(), 1);
}

TEST_F(CreditNotes, aSaleThatGivesMoneyBackSaysItOnce) {
    const Sale back = addSale({{.description = "Returned cable", .qty = 1, .unitPrice = -50}}, "Card");
    start(showSaleDone(&desk, back.id));
    EXPECT_TRUE(shows("Give back 50,00 kr. (Card)."));
    EXPECT_FALSE(shows("Change to give: 50,00 kr."));
}

TEST_F(CreditNotes, needAPermission) {
    const Sale sold = addSale({{.description = "Cable", .qty = 1, .unitPrice = 100}});
    store->updateSettings([](AppSettings& s) {
        s.staffLock = true;
        s.staff["Mia"] = {.pinHash = "hash", .owner = true};
    });
    credit({.saleId = sold.id});
    EXPECT_TRUE(ended);
    EXPECT_FALSE(shows("Issue credit note"));
}

}  // namespace
