#include "counter_fixture.h"

using namespace ui;

namespace {

class CounterPage : public CounterPageTest {
protected:
    const std::optional<CounterSale>& onCustomerScreen() { return counterScreen().get(); }
};

TEST_F(CounterPage, scansWhatIsSold) {
    open();
    scan("5701234567899");
    scan("usb-1");
    scan("gl-7");
    EXPECT_TRUE(shows("2 × 99,95 kr."));
    EXPECT_TRUE(shows("348,90 kr."));
    EXPECT_TRUE(shows("Includes VAT 25%: 69,78 kr."));
    scan("570999");
    EXPECT_TRUE(shows("No matches."));
    scan("USB-1");
    EXPECT_TRUE(shows("3 × 99,95 kr.")) << "a code that nobody knows is not in the way of the next";
    scan("e");
    EXPECT_FALSE(shows("Cleaning  ")) << "several match";
    EXPECT_EQ(onCustomerScreen()->lines.size(), 2);
    EXPECT_DOUBLE_EQ(onCustomerScreen()->total, 448.85);
}

TEST_F(CounterPage, scansOnAfterAClickOnAProduct) {
    open();
    type("Search name or SKU", "gl");
    click("Screen glass");
    scan("USB-1");
    EXPECT_TRUE(shows("248,95 kr."));
}

TEST_F(CounterPage, choosesWithTheArrows) {
    open();
    drive::press(window, Qt::Key_Down);  // from the search field to the first part
    drive::press(window, Qt::Key_Down);
    drive::press(window, Qt::Key_Return);
    drive::press(window, Qt::Key_Down);
    drive::press(window, Qt::Key_Down);  // the list ends here
    drive::press(window, Qt::Key_Return);
    EXPECT_TRUE(shows("1 × 99,95 kr."));
    EXPECT_TRUE(shows("1 × 200,00 kr."));
    EXPECT_FALSE(shows("1 × 149,00 kr."));
}

TEST_F(CounterPage, aNewShopMakesItsFirstProduct) {
    for (const char* id : {"cable", "glass", "cleaning"}) store->deleteItem(id);
    open();
    EXPECT_TRUE(shows("Add the accessories you sell to the price list, or sell a custom item."));
    click("New item");
    EXPECT_TRUE(shows("Save"));
}

TEST_F(CounterPage, takesMoneyOnce) {
    open();
    const struct {
        const char *received, *hint, *button;
        bool sold;
        std::optional<double> tendered;
        double paid;
        const char* change;
    } cases[] = {
        {"99", "1,00 kr. short", "Cash  100,00 kr.", false, {}, 0, ""},
        {"200", "Change: 100,00 kr.", "Cash  100,00 kr.", true, 200, 100, "Change to give: 100,00 kr."},
        {"100", "Change: 0,00 kr.", "Cash  100,00 kr.", true, 100, 100, ""},
        {"", "", "Cash  100,00 kr.", true, {}, 100, ""},
        {"99", "1,00 kr. short", "Card  99,95 kr.", true, {}, 99.95, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.button) + ' ' + c.received);
        const int before = store->sales().size();
        click("USB-C cable");
        type("Cash received (optional)", c.received);
        EXPECT_EQ(drive::find(window, "Cash received (optional)")->accessibleDescription(), c.hint);
        QWidget* button = drive::find(window, c.button);
        ASSERT_TRUE(button);
        QTest::mouseClick(button, Qt::LeftButton);
        QTest::mouseClick(button, Qt::LeftButton);
        drive::settle();
        ASSERT_EQ(store->sales().size(), before + c.sold);
        if (!c.sold) {
            EXPECT_TRUE(shows("The cash received is less than the total."));
            click("Clear");
            continue;
        }
        const Sale& sale = store->sales().last();
        EXPECT_EQ(sale.tendered, c.tendered);
        EXPECT_DOUBLE_EQ(sale.amountPaid(), c.paid);
        EXPECT_TRUE(shows("Paid · " + fmtMoney(c.paid)));
        EXPECT_TRUE(shows(sale.number + " · " + sale.method + (*c.change ? QString('\n') + c.change : QString())));
        EXPECT_FALSE(onCustomerScreen());
        drive::press(window, Qt::Key_Return);  // Done
        EXPECT_FALSE(shows("Print receipt"));
    }
}

TEST_F(CounterPage, bringsAClearedSaleBack) {
    open();
    click("Cleaning");
    click("Add");
    type("Name, phone or email", "anna");
    click("Anna Berg");
    type("Cash received (optional)", "500");
    click("Clear");
    EXPECT_TRUE(shows("Tap a product to add it."));
    EXPECT_FALSE(onCustomerScreen());
    click("Undo");
    EXPECT_TRUE(shows("Anna Berg"));
    EXPECT_TRUE(shows("1 × 200,00 kr."));
    click("Clear");
    click("Screen glass");
    click("Undo");
    EXPECT_FALSE(shows("1 × 200,00 kr.")) << "something new has begun";
}

TEST_F(CounterPage, keepsTheSaleThatCouldNotBeBooked) {
    open();
    click("Cleaning");
    other = StoreTest::open();
    await(other->takeOver());
    await(store->checkLock());
    click("Card  200,00 kr.");
    EXPECT_TRUE(store->sales().isEmpty());
    EXPECT_TRUE(shows("Tap how they pay:"));
}

TEST_F(CounterPage, offersNoVouchersAsMoney) {
    store->updateSettings([](AppSettings& s) { s.paymentMethods << s.creditMethod << "Gift card"; });
    open();
    EXPECT_TRUE(shows("Bank transfer"));
    EXPECT_FALSE(shows("Gift card"));
    EXPECT_FALSE(shows("Customer credit"));
}

}  // namespace
