#include "counter_fixture.h"
#include "store/takings.h"
#include "support/pdf.h"

using namespace ui;

namespace {

/// Somebody who has a keyboard and a scanner, and no mouse.
class CounterDay : public CounterPageTest {
protected:
    void enter(const QString& name) {
        drive::tabTo(window, name);
        drive::press(window, Qt::Key_Return);
    }
    void fill(const QString& field, const QString& text) {
        drive::tabTo(window, field);
        QTest::keyClicks(window.focusWidget(), text);
        drive::settle();
    }
    /// What somebody reads on the paper that was printed last.
    QString printed() { return textOf(printer.paper->toPdf()); }
};

TEST_F(CounterDay, addsUpToTheCent) {
    const QString repair = addJob(300);
    open();

    // Two cables in cash: 199.90 is 200 in half kroner.
    scan("5701234567899");
    scan("5701234567899");
    fill("Cash received (optional)", "500");
    enter("Cash  200,00 kr.");
    EXPECT_TRUE(shows("Change to give: 300,00 kr."));
    drive::press(window, Qt::Key_Return);

    // The cursor waits for the next scan.
    scan("GL-7");
    enter("Card  149,00 kr.");
    drive::press(window, Qt::Key_Return);

    // A gift card is sold, and pays for a repair.
    enter("Sell a gift card");
    fill("Value (DKK)", "250");
    enter("Paid by");
    enter("Card");
    enter("Sell and print");
    enter("Sell and print");  // once more, as nothing takes it back
    ASSERT_EQ(store->giftCards().size(), 1);
    const QString code = store->giftCards().begin()->code;
    EXPECT_TRUE(printed().contains(code));
    enter("Collect a repair");
    enter("Pay with a gift card");
    scan(code);
    enter("Use the gift card");
    enter("Cash");
    enter("Paid 50,00 kr.: hand over");
    ASSERT_TRUE(drive::waitUntil([&] { return shows("Today's sales"); }));
    EXPECT_EQ(job(repair).status, JobStatus::collected);

    // The glass comes back, and its price onto the card.
    enter("More");
    enter("Refund");
    enter("Part returned");
    enter("Issue credit note");
    EXPECT_EQ(stock("glass"), 1);

    // A phone is bought in and sold again.
    window.show(true);
    enter("Buy in a device");
    fill("Name", "Bo Lund");
    fill("ID checked", "Passport 123");
    fill("Model", "Pocket 5");
    fill("Price paid (DKK)", "800");
    enter("Paid by");
    enter("Cash");
    fill("Selling price (optional)", "1199,5");
    enter("Next: signature");
    drag(*drive::find(window, "Seller signature"), {{60, 200}, {120, 120}, {200, 220}, {260, 150}});  // with a finger
    enter("Done");
    enter("Sell");
    enter("Paid by");
    enter("Cash");
    enter("Sell");
    EXPECT_TRUE(shows("Paid · 1.199,50 kr."));
    drive::press(window, Qt::Key_Return);

    // In the drawer: the float of 500, 200 + 50 + 1199.50 taken, 800 paid out.
    window.show(false);
    enter("Close the day");
    drive::grab(window, "close_day");
    EXPECT_TRUE(shows("3 counter sales · 1 repair payment · 1 refunded"));
    fill("Cash counted (DKK)", "1149,5");
    EXPECT_TRUE(shows("Correct"));
    enter("Close and print");

    const DayTakings takings = store->takings(DateTime::now());
    ASSERT_EQ(store->cashUps().size(), 1);
    const CashUp& day = *store->cashUps().begin();
    EXPECT_DOUBLE_EQ(day.expectedCash, 1149.5);
    EXPECT_DOUBLE_EQ(takings.byMethod.value("Cash"), 1449.5);
    EXPECT_DOUBLE_EQ(takings.byMethod.value("Card"), 250) << "the gift card; the glass was given back";
    EXPECT_DOUBLE_EQ(day.total(), 1699.5);
    EXPECT_DOUBLE_EQ(takings.total(), 1699.5);
    const QString report = printed();
    for (const char* amount : {"1.449,50 kr.", "250,00 kr.", "1.699,50 kr.", "1.149,50 kr."})
        EXPECT_TRUE(report.contains(amount)) << amount << " in " << report.toStdString();
    EXPECT_TRUE(shows(fmtDate(DateTime::now()) + " · 1.699,50 kr."));
    EXPECT_TRUE(shows("Cash correct"));
    drive::grab(window, "counter_evening");
}

}  // namespace
