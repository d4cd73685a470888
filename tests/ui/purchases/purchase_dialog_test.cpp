#include <QDesktopServices>

#include "purchases_fixture.h"
#include "support/http_test_server.h"
#include "support/pictures.h"
#include "ui/pages.h"

using namespace ui;

namespace {

class Dialog : public PurchasesTest {
protected:
    Dialog() { showDesk(); }
    void open(const QString& id = {}, bool scan = false) { start(showPurchaseDialog(&desk, id, scan)); }
    QString file(const QString& name, const QByteArray& content) {
        QFile written(path(name));
        EXPECT_TRUE(written.open(QIODevice::WriteOnly) && written.write(content) >= 0);
        return written.fileName();
    }
    QString photo() {
        QImage picture(900, 1600, QImage::Format_RGB32);
        picture.fill(QColor(230, 228, 220));
        picture.save(path("receipt.JPEG"));
        return path("receipt.JPEG");
    }
};

/// What the system has for files.
class OutsideProgram : public QObject {
    Q_OBJECT
public:
    OutsideProgram() { QDesktopServices::setUrlHandler("file", this, "open"); }
    ~OutsideProgram() override { QDesktopServices::unsetUrlHandler("file"); }
    Q_INVOKABLE void open(const QUrl& url) { opened = url; }
    QUrl opened;
};

TEST_F(Dialog, aForeignReceiptIsReadAndItsPartsGoIntoStock) {
    store->updateSettings([](AppSettings& s) { s.aiKey = "sk-secret"; });
    HttpTestServer server;
    RedirectedHttpClient client(server);
    server.answer.clear();  // a slow service
    Chooser chooser({photo()});
    open({}, true);
    ASSERT_TRUE(drive::waitUntil([&] { return server.request.endsWith("}]}"); }));
    EXPECT_TRUE(server.request.contains(R"("media_type":"image/jpeg")"));
    EXPECT_TRUE(shows("Reading…"));
    EXPECT_FALSE(drive::find(desk, "Save")->isEnabled());
    Navigator::of(&desk).closeAll();
    drive::settle();

    server.answer = HttpTestServer::answerWith(
        "200 OK", R"({"content":[{"type":"text","text":"{\"supplier\":\"Berlin Teile\",\"reference\":\"R-77\",)"
                  R"(\"date\":\"2026-03-10\",\"currency\":\"EUR\",\"amounts_include_tax\":false,\"tax_rate\":0,\"total\":80,)"
                  R"(\"category\":\"stock\",\"lines\":[{\"description\":\"DP5 display\",\"qty\":2,\"unit_price\":40}]}"}]})");
    open({}, true);
    ASSERT_TRUE(waitFor("Enter the exchange rate for EUR."));
    type("1 EUR = ? DKK", "7,46");
    EXPECT_TRUE(shows(fmtMoney(596.8)));
    drive::pictures(desk, "purchase_read");
    QWidget* save = drive::find(desk, "Save");
    for (int hasty = 0; hasty < 2; ++hasty) QTest::mouseClick(save, Qt::LeftButton);
    drive::settle();
    ASSERT_TRUE(drive::waitUntil([&] { return ended; }));
    ASSERT_EQ(store->purchases().size(), 1);
    const Purchase& saved = store->purchases().last();
    EXPECT_EQ(saved.reference, "R-77");
    EXPECT_EQ(saved.date, DateTime::local(2026, 3, 10));
    EXPECT_TRUE(QFile::exists(store->mediaFile(saved.photo)));
    EXPECT_EQ(QDir(store->mediaDir()).count(), 3u) << "one file, . and ..";
    EXPECT_EQ(stock(), 6);
    EXPECT_DOUBLE_EQ(store->item("display")->cost, 298.4);
}

TEST_F(Dialog, aReceiptThatCannotBeReadIsEnteredByHand) {
    store->updateSettings([](AppSettings& s) { s.aiKey = "sk-secret"; });
    HttpTestServer server;
    RedirectedHttpClient client(server);
    server.answer = HttpTestServer::answerWith("401 No", "{}");
    Chooser chooser({file("receipt.PDF", "%PDF")});
    open();
    click("Attach receipt");
    EXPECT_TRUE(waitFor("The AI key was not accepted. Check it in Settings."));
    EXPECT_TRUE(server.request.contains("application/pdf"));
    chooser.paths = {file("photo.heic", "heic")};
    click("Replace file");
    EXPECT_TRUE(waitFor("HEIC photos cannot be read. Choose a JPEG or PDF, or enter it by hand."));
    drive::pictures(desk, "purchase_new");
    type("Total amount incl. VAT (DKK)", "50");
    click("Save");
    ASSERT_TRUE(drive::waitUntil([&] { return ended; }));
    const Purchase saved = store->purchases().last();
    EXPECT_TRUE(saved.photo.endsWith(".heic"));

    open(saved.id);
    const OutsideProgram program;
    click("Open");
    EXPECT_EQ(program.opened, QUrl::fromLocalFile(store->mediaFile(saved.photo)));
    QFile::remove(store->mediaFile(saved.photo));
    click("Open");
    EXPECT_TRUE(drive::waitUntil([&] { return !drive::findAll(desk, "Open").isEmpty(); }));
    drive::grab(desk, "purchase_receipt_gone");
    QTest::mouseClick(drive::findAll(desk, "Remove").last(), Qt::LeftButton);  // the receipt, not the line
    Navigator::of(&desk).closeSnack();
    click("Save");
    EXPECT_EQ(stored(saved.id).photo, "");
}

TEST_F(Dialog, keysLeadFromAnEarlierSupplierToTheReceiptsNumber) {
    purchase("Parts Ltd", 20);
    open();
    drive::findField(desk, "Supplier")->setFocus();
    for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Return, Qt::Key_Tab}) drive::press(desk, key);
    QTest::keyClicks(desk.focusWidget(), "R-47");
    type("Total amount incl. VAT (DKK)", "50");
    click("Save");
    ASSERT_EQ(store->purchases().size(), 2);
    EXPECT_EQ(store->purchases().last().supplier, "Parts Ltd");
    EXPECT_EQ(store->purchases().last().reference, "R-47");
}

TEST_F(Dialog, behindASupplierThatWasPickedTheNumberComesAlsoWhereTheReceiptCameFirst) {
    purchase("Parts Ltd", 20);
    open();
    drive::find(desk, "Attach receipt")->setFocus();
    for (const char* clicked : {"Earlier suppliers", "Parts Ltd"}) drive::point(desk, clicked);
    drive::press(desk, Qt::Key_Tab);
    drive::write(desk, "R-47");
    EXPECT_EQ(drive::findField(desk, "Receipt or invoice no.")->property("text"), "R-47");
}

TEST_F(Dialog, linesAreEnteredChangedAndRemoved) {
    open();
    click("Add line");
    click("Save");
    EXPECT_EQ(noteAt("Description"), "Required");
    drive::choose(desk, "Into stock (price-list part)", "Display Pocket 5");
    type("Quantity", "2,5");
    type("Price per unit incl. VAT", "10,125");
    drive::grab(desk, "purchase_line");
    click("Save");
    click("Display Pocket 5");
    click("Save");
    type("Supplier", "Parts A/S");
    drive::pictures(desk, "purchase_lines");
    click("Save");
    ASSERT_EQ(store->purchases().size(), 1);
    const LineItem line = store->purchases().last().lines.first();
    EXPECT_DOUBLE_EQ(line.qty, 2.5);
    EXPECT_DOUBLE_EQ(line.unitPrice, 10.125) << "opened and saved, but not edited";
    EXPECT_EQ(stock(), 7);

    open(store->purchases().last().id);
    click("From price list");
    drive::grab(desk, "purchase_pick");
    click("Display Pocket 5");
    EXPECT_TRUE(shows(fmtMoney(35.44))) << "one more, at the cost of the last with its tax";
    click("Remove");
    click("Remove");
    EXPECT_TRUE(shows("Total amount incl. VAT (DKK)"));
    type("Total amount incl. VAT (DKK)", "20");
    click("Save");
    EXPECT_EQ(stock(), 4);
}

TEST_F(Dialog, aDoubleClickRemovesOneLine) {
    for (const QString itemId : {"", "display"}) {
        const LineItem line{.description = "Display", .qty = 1, .unitPrice = 5, .itemId = itemId};
        purchase("Parts A/S " + itemId, 100, [&](Purchase& p) { p.lines = {line, line, line}; });
        open("Parts A/S " + itemId);
        const QWidget* bin = drive::find(desk, "Remove");
        const QPoint place = bin->mapTo(&desk, bin->rect().center());
        drive::look();
        for (int i = 0; i < 2; ++i) QTest::mouseClick(desk.windowHandle(), Qt::LeftButton, {}, place), drive::settle();
        EXPECT_EQ(drive::findAll(desk, "Remove").size(), 2) << itemId.toStdString();
        ui::Navigator::of(&desk).closeAll();
    }
}

/// As when an order for a whole price list came in.
TEST_F(Dialog, ofThousandLinesOpensAtOnce) {
    purchase("Parts A/S", 100, [](Purchase& p) {
        for (int i = 0; i < 1000; ++i) p.lines << LineItem{.description = "Part " + QString::number(i), .qty = 1, .unitPrice = 5};
    });
    open("Parts A/S");
    EXPECT_LT(drive::findAll(desk, "Remove").size(), 50);
    drive::scan(desk, "DP5");
    EXPECT_TRUE(drive::waitUntil([&] { return shows("Display Pocket 5"); })) << "what was scanned is seen, also at the end";
    drive::pictures(desk, "purchase_long");
}

TEST_F(Dialog, scannedArticlesAreWhatWasBought) {
    const QString code = "5701234567899", service = "5701234567882";
    PriceItem display = *store->item("display");
    display.barcode = code;
    store->upsertItem(display);
    store->upsertItem({.id = "cleaning", .name = "Cleaning", .barcode = service});
    desk.resize(800, 600);
    open();
    type("Supplier", "Parts A/S");
    for (int i = 0; i < 2; ++i) drive::scan(desk, code);
    drive::scan(desk, "5709999999999");
    EXPECT_TRUE(shows("5709999999999: No matches."));
    for (int i = 0; i < 2; ++i) {
        drive::scan(desk, service);
        EXPECT_FALSE(drive::find(desk, "Cleaning")->visibleRegion().isEmpty()) << "what was scanned is seen";
    }
    store->upsertItem({.id = "copy", .name = "Copied display", .sku = code});
    click("Add line");
    drive::scan(desk, code);
    click("Display Pocket 5");
    for (int i = 0; i < 2; ++i) click("Save");
    ASSERT_EQ(store->purchases().size(), 1);
    const Purchase& bought = store->purchases().last();
    EXPECT_EQ(bought.supplier, "Parts A/S");
    ASSERT_EQ(bought.lines.size(), 3) << "two were scanned twice, the last in its own dialog";
    EXPECT_EQ(bought.lines.last().description, "Display Pocket 5");
    EXPECT_EQ(stock(), 7);
}

TEST_F(Dialog, whatSomebodyElseChangedIsNeverOverwritten) {
    purchase("Parts A/S", 100, [](Purchase& p) { p.lines.first().itemId = "display"; });
    EXPECT_EQ(stock(), 5);
    open("Parts A/S");
    type("Notes", "Paid late");
    Purchase other = stored("Parts A/S"), shown = other;
    other.lines.first().qty = 3;
    store->savePurchase(other, shown);
    click("Save");
    EXPECT_TRUE(shows("This purchase was changed meanwhile. Close it and open it again to see how it stands now."));
    drive::grab(desk, "purchase_changed");
    EXPECT_EQ(stored("Parts A/S").notes, "");
    EXPECT_EQ(stock(), 7);

    store->deletePurchase("Parts A/S");
    click("Save");
    EXPECT_TRUE(shows("This purchase was deleted meanwhile."));
    EXPECT_TRUE(store->purchases().isEmpty());
    EXPECT_EQ(stock(), 4);
    EXPECT_FALSE(ended);
}

TEST_F(Dialog, aReceiptWhosePurchaseIsRefusedLeavesNoFile) {
    purchase("Parts A/S", 100);
    Chooser chooser({photo()});
    open("Parts A/S");
    click("Attach receipt");
    Purchase other = stored("Parts A/S"), shown = other;
    other.notes = "Paid late";
    qobject_cast<QAbstractButton*>(drive::find(desk, "Save"))->click();
    store->savePurchase(other, shown);  // while the receipt is written
    ASSERT_TRUE(waitFor("This purchase was changed meanwhile. Close it and open it again to see how it stands now."));
    Navigator::of(&desk).closeAll();
    await(store->flush());
    EXPECT_TRUE(QDir(store->mediaDir()).entryList(QDir::Files).isEmpty());
}

TEST_F(Dialog, showsWhoSoldAUsedDeviceAndWhatProvesIt) {
    const Device device{.type = DeviceType::phone, .brand = "Fairwind", .model = "Pocket 5", .serial = "356938035643809"};
    const UsedDevice used =
        store->buyInDevice(device, "Passport X1234567", "Cash", {.name = "Ben Holm", .phone = "20 30 40 50"}, 900, 500);
    QImage ink(600, 200, QImage::Format_ARGB32);
    ink.fill(Qt::transparent);
    QPainter(&ink).fillRect(60, 90, 480, 12, Qt::darkBlue);
    ink.save(path("ink.png"));
    QFile signature(path("ink.png"));
    ASSERT_TRUE(signature.open(QIODevice::ReadOnly));
    await(store->setUsedSignature(used.id, signature.readAll()));
    open(used.purchaseId);
    EXPECT_TRUE(shows("Ben Holm · 20 30 40 50") && shows("ID checked: Passport X1234567") && shows("Seller signature"));
    drive::finishWork();
    drive::pictures(desk, "purchase_used_device");

    store->closeDay(DateTime::now(), {}, {});
    click("Delete");
    EXPECT_TRUE(
        shows("The device leaves the stock. Who sold it stays on its page, with ID and signature.\n\n18.03.2026 is closed "
              "already. The " +
              fmtMoney(500) + " paid that day go out of its books."));
    drive::grab(desk, "purchase_used_device_delete");
    click("Delete");
    EXPECT_TRUE(store->purchases().isEmpty());
    start(openDevice(&desk, used.deviceId));
    EXPECT_TRUE(shows("Ben Holm · 20 30 40 50") && shows("ID checked: Passport X1234567") && shows("Seller signature"));
    drive::finishWork();
    drive::pictures(desk, "device_sold_to_shop");
}

TEST_F(Dialog, aSecondEntryIsAskedAbout) {
    purchase("Parts A/S", 50);
    open();
    type("Supplier", "parts a/s ");
    type("Total amount incl. VAT (DKK)", "50,004");
    const QString warning = "Possible duplicate: Parts A/S on 18.03.2026, " + fmtMoney(50);
    EXPECT_TRUE(shows(warning));
    click("Save");
    ASSERT_TRUE(shows("Already entered?"));
    click("Cancel");
    EXPECT_EQ(store->purchases().size(), 1);
    type("Total amount incl. VAT (DKK)", "50,02");
    EXPECT_FALSE(shows(warning));
    drive::press(desk, Qt::Key_Escape);
    EXPECT_TRUE(shows("Discard what you typed?"));
    click("Cancel");
    loseTheData();
    click("Save");
    EXPECT_FALSE(ended);
    EXPECT_EQ(store->purchases().size(), 1);
}

TEST_F(Dialog, fewerOfADeliveryAreStillToComeOrWentBack) {
    for (const bool wentBack : {false, true}) {
        PurchaseOrder order = store->newOrder("Parts A/S");
        order.lines = {{.itemId = "display", .description = "Display", .qty = 5, .unitCost = wentBack ? 290.0 : 300.0}};
        store->saveOrder(order);
        const int before = stock();
        open(store->receiveOrder(order.id, {{0, 5}}, {})->id);
        click("Display");
        type("Quantity", "3");
        click("Save");
        click("Save");
        ASSERT_TRUE(shows("Are 2 units still to come?"));
        drive::grab(desk, "purchase_short");
        click(wentBack ? "Went back to the supplier" : "Still to come");
        ASSERT_TRUE(drive::waitUntil([&] { return ended; }));
        EXPECT_EQ(store->orders().last().outstanding(), wentBack ? 0 : 2);
        EXPECT_EQ(stock(), before + 3);
    }
}

TEST_F(Dialog, aPurchaseIsDeletedWithItsStock) {
    purchase("Parts A/S", 100, [](Purchase& p) { p.lines.first().itemId = "display"; });
    open("Parts A/S");
    click("Delete");
    click("Delete");
    EXPECT_TRUE(ended && store->purchases().isEmpty());
    EXPECT_EQ(stock(), 4);
}

TEST_F(Dialog, linesAreNotDroppedWithoutAQuestion) {
    open();
    drive::scan(desk, "DP5");
    click("Cancel");
    EXPECT_TRUE(shows("Discard what you typed?"));
    click("Discard");
    EXPECT_TRUE(ended);
    open(purchase("Parts A/S", 50).id);
    click("Cancel");
    EXPECT_TRUE(ended) << "a look changes nothing";
}

}  // namespace

#include "purchase_dialog_test.moc"
