#include "stock_fixture.h"
#include "models/format.h"
#include "store/member_client.h"
#include "support/pictures.h"
#include "ui/stock/order_dialog.h"

using namespace ui;

namespace {

class Orders : public StockTest {
protected:
    Orders() { store->deleteItem("keys"); }  // one supplier
    const PurchaseOrder& order() { return store->orders().last(); }
    /// A stored order for batteries.
    PurchaseOrder draft(int qty = 5) {
        PurchaseOrder order = store->newOrder("Partsline");
        order.supplierEmail = "sales@partsline.example";
        order.lines << OrderLine{
            .itemId = "battery", .description = "Battery P5", .sku = "BAT-5", .qty = qty, .unitCost = 11};
        store->saveOrder(order);
        return order;
    }
    void open(const PurchaseOrder& order) {
        showDesk();
        start(showOrderDialog(&desk, order));
    }
    static Task<> receive(Caller from, QString orderId) { co_await receiveDelivery(from, orderId); }
    QLineEdit& quantity() { return *qobject_cast<QLineEdit*>(drive::findField(desk, "Quantity")); }
    MailProgram program;
};

TEST_F(Orders, leadFromLowStockToTheShelf) {
    Shell shell(ordersView);
    drive::show(shell);
    EXPECT_TRUE(drive::shows(shell, "No orders yet"));
    drive::grab(shell, "orders_none");
    drive::click(shell, "Order 1 low item");
    ASSERT_EQ(store->orders().size(), 1);
    EXPECT_TRUE(drive::shows(shell, "Order PO-2026-0001"));

    drive::type(shell, "Supplier email (optional)", "a@b?bcc=x@y.example, c");
    drive::click(shell, "Send to supplier");
    EXPECT_TRUE(program.files.isEmpty()) << "not one address";
    drive::type(shell, "Supplier email (optional)", "sales@partsline.example");
    drive::click(shell, "Send to supplier");
    ASSERT_TRUE(drive::waitUntil([&] { return drive::shows(shell, "Yes, it is sent"); }));
    EXPECT_EQ(program.files, QStringList{"PO-2026-0001.pdf"});
    const QString message = QUrl::fromPercentEncoding(program.messages.value(0).toEncoded());
    EXPECT_TRUE(message.startsWith("mailto:sales@partsline.example?subject=Order PO-2026-0001&body=Hello,"));
    EXPECT_TRUE(message.endsWith("3 × Battery P5 (BAT-5)\n\nFix & Co")) << message.toStdString();
    drive::click(shell, "Yes, it is sent");
    EXPECT_EQ(order().status, OrderStatus::sent);

    drive::click(shell, "Goods arrived");
    drive::type(shell, "Battery P5", "2x");
    drive::grab(shell, "receive");
    drive::click(shell, "Book delivery");
    EXPECT_EQ(order().status, OrderStatus::partly);
    EXPECT_EQ(item("battery").stock, 3);
    EXPECT_EQ(store->purchases().last().reference, "PO-2026-0001");
    EXPECT_TRUE(drive::shows(shell, "2 of 3 received"));
    drive::click(shell, "Goods arrived");
    drive::type(shell, "Battery P5", "9");
    drive::click(shell, "Book delivery");
    EXPECT_EQ(item("battery").stock, 4) << "never more than was still to come";
    EXPECT_EQ(order().status, OrderStatus::received);
    drive::click(shell, "Close");
    draft();
    drive::settle();
    for (const int width : {1280, 800}) {
        shell.resize(width, 600);
        drive::grab(shell, QString("orders_%1").arg(width));
    }
    EXPECT_TRUE(drive::shows(shell, "Open orders (1)") && drive::shows(shell, "Done"));
}

TEST_F(Orders, areDraftedFromThePriceList) {
    open(store->newOrder());
    for (int i = 0; i < 2; ++i) {
        click("Add from price list");
        click("Battery P5");
    }
    EXPECT_EQ(quantity().text(), "2");
    EXPECT_FALSE(store->orders().size()) << "nothing is stored before it is saved";
    picture("order");
    click("Fewer");
    QWidget* fewer = drive::find(desk, "Fewer");
    for (int i = 0; i < 2; ++i) QTest::mouseClick(fewer, Qt::LeftButton);  // once more than there are
    drive::settle();
    EXPECT_FALSE(drive::find(desk, "Print")->isEnabled());
    click("Close");
    EXPECT_TRUE(ended && store->orders().isEmpty());

    start(showOrderDialog(&desk, store->newOrder()));
    click("Add from price list");
    click("Battery P5");
    type("Quantity", "24");
    click("More");
    EXPECT_EQ(quantity().text(), "25");
    type("Quantity", "");
    click("Close");
    ASSERT_EQ(store->orders().size(), 1);
    EXPECT_EQ(order().lines.first().qty, 25) << "an empty field is no number";
    EXPECT_EQ(order().supplier, "Partsline");
    EXPECT_EQ(order().lines.first().unitCost, 12.345);
}

TEST_F(Orders, takeScansAsTheStocktakeDoes) {
    open(store->newOrder());
    type("Supplier", "Partsline");
    drive::press(desk, Qt::Key_Return);
    ASSERT_TRUE(shows("Add from price list") && !ended) << "an order without items goes on to them";
    click("Battery P5");
    drive::findField(desk, "Quantity")->setFocus();
    drive::scan(desk, "4006381333931");
    EXPECT_EQ(quantity().text(), "2");
    drive::scan(desk, "5701234567899");
    EXPECT_TRUE(shows("5701234567899: No matches."));
    click("Close");
    ASSERT_EQ(store->orders().size(), 1);
    EXPECT_EQ(order().lines.size(), 1);
    EXPECT_EQ(order().lines[0].qty, 2);

    PurchaseOrder both = order();
    both.lines.prepend({.itemId = "cable", .description = "cable USB", .qty = 3});
    store->saveOrder(both);
    store->markOrderSent(both.id);
    open(order());
    drive::scan(desk, "4006381333931");
    EXPECT_TRUE(shows("No code can be scanned here.")) << "the supplier has it";
    click("Close");
    start(receive(&desk, both.id));
    drive::scan(desk, "4006381333931");
    EXPECT_EQ(desk.focusWidget()->accessibleName(), "Battery P5");
    EXPECT_TRUE(store->purchases().isEmpty());
    type("Battery P5", "1");
    drive::press(desk, Qt::Key_Return);
    EXPECT_TRUE(store->purchases().isEmpty()) << "there may be more to count";
    click("Book delivery");
    EXPECT_EQ(item("battery").stock, 2);
    EXPECT_EQ(item("cable").stock, 15);
}

TEST_F(Orders, areInStockOnlyWhereItIsTracked) {
    store->upsertItem({.id = "glass", .name = "Glass P5", .trackStock = false});
    PurchaseOrder mixed = draft();
    mixed.lines << OrderLine{.itemId = "glass", .description = "Glass P5"};
    store->saveOrder(mixed);
    store->markOrderSent(mixed.id);
    open(order());
    click("Goods arrived");
    EXPECT_TRUE(shows("Its stock isn't tracked."));
    drive::grab(desk, "receive_untracked");
    click("Book delivery");
    EXPECT_TRUE(shows("Booked as a purchase."));
    EXPECT_EQ(item("battery").stock, 6);
}

TEST_F(Orders, keepWhatChangedElsewhere) {
    open(draft());
    click("More");
    PurchaseOrder elsewhere = order();
    elsewhere.lines[0].qty = 9;
    store->saveOrder(elsewhere);
    click("Close");
    EXPECT_FALSE(ended);
    EXPECT_EQ(quantity().text(), "9") << "the newer order is shown, to be checked";
    type("Notes for the supplier", "Soon");
    click("Close");
    EXPECT_TRUE(ended);
    EXPECT_EQ(order().lines[0].qty, 9);
    EXPECT_EQ(order().notes, "Soon");

    start(showOrderDialog(&desk, order()));
    type("Notes for the supplier", "Now");
    store->deleteOrder(order().id);
    drive::settle();
    EXPECT_TRUE(shows("This order was deleted."));
    click("Close");
    EXPECT_TRUE(ended && store->orders().isEmpty());
}

TEST_F(Orders, aDeliveryIsBookedOnce) {
    const QString id = draft(2).id;
    store->markOrderSent(id);
    showDesk();
    Purchase invoice;
    invoice.supplier = "Partsline";
    invoice.lines = {{.description = "Battery P5", .qty = 2, .unitPrice = 11, .itemId = "battery"}};
    store->savePurchase(invoice);
    start(receive(&desk, id));
    EXPECT_TRUE(shows("Possible duplicate: Partsline on " + fmtDate(invoice.date) + ", " + fmtMoney(22) + "."));
    picture("receive_twice");
    store->deletePurchase(invoice.id);
    type(item("battery").name, "3");
    EXPECT_TRUE(shows("Only what was ordered is booked here. Add the rest as a purchase."));
    store->receiveOrder(id, {{0, 2}}, {});
    click("Book delivery");
    EXPECT_EQ(store->purchases().size(), 1);
    EXPECT_EQ(item("battery").stock, 3);
    EXPECT_FALSE(drive::find(desk, "Book delivery")->isEnabled());
}

TEST_F(Orders, stayDraftsUntilTheyAreSent) {
    open(draft());
    program.fails = true;
    click("Send to supplier");
    ASSERT_TRUE(drive::waitUntil([&] { return drive::isFree(desk, "Send to supplier"); }));
    EXPECT_FALSE(shows("Did you send the order?"));
    click("Send to supplier");
    ASSERT_TRUE(waitFor("Did you send the order?"));
    click("Not yet");
    EXPECT_TRUE(shows("Not sent. The order stays a draft."));
    EXPECT_EQ(order().status, OrderStatus::draft);
}

/// A price list of thousands was imported, and all of it is to be ordered.
TEST_F(Orders, ofThousandLinesOpenAtOnce) {
    PurchaseOrder order = draft();
    for (int i = 0; i < 1000; ++i) order.lines << OrderLine{.description = "Part " + QString::number(i)};
    store->saveOrder(order);
    open(order);
    EXPECT_TRUE(drive::shows(desk, "Part 2"));
    EXPECT_LT(allIn<FieldWidget>(desk).size(), 100);
    drive::click(desk, "Close");

    store->markOrderSent(order.id);
    store->deleteItem("battery");
    start(receive(&desk, order.id));
    EXPECT_TRUE(drive::shows(desk, "No longer in the price list, so it doesn't go into stock."));
    EXPECT_LT(allIn<FieldWidget>(desk).size(), 100);
    drive::grab(desk, "receive_deleted");
}

/// What was typed may lie far out of sight by the time that somebody leaves.
TEST_F(Orders, showWhatIsScannedAndKeepWhatWasCounted) {
    PurchaseOrder order = store->newOrder("Partsline");
    for (int i = 0; i < 60; ++i) order.lines << OrderLine{.description = "Part " + QString::number(i), .qty = 5};
    store->saveOrder(order);
    const QString battery = "4006381333931";
    const auto isSeen = [this](const QString& text) {
        const QWidget* shown = drive::find(desk, text);
        return shown && !shown->visibleRegion().isEmpty();
    };
    open(order);
    drive::scan(desk, battery);
    EXPECT_TRUE(drive::waitUntil([&] { return isSeen("Battery P5"); }));
    click("Close");

    store->markOrderSent(order.id);
    start(receive(&desk, order.id));
    EXPECT_TRUE(drive::findField(desk, "Part 0")->hasFocus());
    type("Part 0", "2");
    drive::scan(desk, battery);
    EXPECT_TRUE(drive::waitUntil([&] { return isSeen("Battery P5") && drive::findField(desk, "Battery P5")->hasFocus(); }));
    drive::press(desk, Qt::Key_Escape);
    EXPECT_TRUE(shows("Discard what you typed?"));
}

TEST_F(Orders, goOutUnderTheirRealNumberOnly) {
    struct Member : MemberClient {
        QString nextTempNumber() override { return "T-1"; }
        bool mainReachable() const override { return isBack; }
        bool isBack = false;
    } member;
    store->setMemberClient(&member);
    open(draft());
    for (const char* way : {"Send to supplier", "Print"}) {
        click(way);
        EXPECT_TRUE(waitFor("The number follows when the main computer is back."));
    }
    EXPECT_TRUE(program.files.isEmpty() && program.printed.isEmpty());

    member.isBack = true;
    click("Print");
    click("Close");
    store->editRecords([&](ShopData& data) { data.orders.edit(order().id)->number = "PO-7"; });
    store->arrived();
    EXPECT_TRUE(drive::waitUntil([&] { return program.printed == QStringList{"PO-7.pdf"}; })) << "though the dialog is closed";
    store->setMemberClient(nullptr);
}

}  // namespace
