#include "counter_fixture.h"

using namespace ui;

namespace {

class GiftCards : public CounterTest {
protected:
    GiftCards() { showDesk(); }
};

TEST_F(GiftCards, payForARepair) {
    const QString id = addJob(300);
    const GiftCard card = store->sellGiftCard("Card", 200);
    start(payWithGiftCard(&desk, id));
    EXPECT_FALSE(isEnabled("Check"));
    drive::press(desk, Qt::Key_Return);
    EXPECT_TRUE(noteAt("Gift card code") == "No gift card with this code.");
    type("Gift card code", QString(card.code).remove('-').toLower());
    EXPECT_EQ(noteAt("Gift card code"), "") << "that was another code";
    drive::press(desk, Qt::Key_Return);
    EXPECT_TRUE(shows("Balance 200,00 kr., valid until " + fmtDate(card.expires)));
    picture("gift_card_payment");
    type("Gift card code", card.code + "X");
    EXPECT_FALSE(shows("Use the gift card")) << "for another code";
    type("Gift card code", card.code);
    click("Check");
    QWidget* use = drive::find(desk, "Use the gift card");
    EXPECT_TRUE(use->hasFocus());
    QTest::mouseClick(use, Qt::LeftButton);
    QTest::mouseClick(use, Qt::LeftButton);
    drive::settle();
    EXPECT_TRUE(ended);
    EXPECT_TRUE(shows("200,00 kr. paid with gift card …" + card.code.right(4))) << "whoever reads all of it can pay with it";
    EXPECT_EQ(job(id).balance(store->settings()), 100);

    start(payWithGiftCard(&desk, id));
    type("Gift card code", card.code);
    click("Check");
    EXPECT_EQ(noteAt("Gift card code"), "This gift card has been used up.");
    EXPECT_TRUE(shows(job(id).number + " · " + fmtDate(DateTime::now()) + " · 200,00 kr.")) << "by what, its owner asks";
    picture("gift_card_used");
}

TEST_F(GiftCards, expireEvenAfterTheyWereFound) {
    const QString id = addJob(300);
    const GiftCard card = store->sellGiftCard("Card", 200);
    start(payWithGiftCard(&desk, id));
    type("Gift card code", card.code);
    click("Check");
    setNow(card.expires.dayAfter(1));
    click("Use the gift card");
    EXPECT_EQ(noteAt("Gift card code"), "This gift card expired on " + fmtDate(card.expires) + ".");
    EXPECT_TRUE(job(id).payments.isEmpty());
}

class GiftCardsAtTheCounter : public CounterPageTest {};

TEST_F(GiftCardsAtTheCounter, arePrintedAgainForWhoLostTheirs) {
    const GiftCard other = store->sellGiftCard("Card", 300), lost = store->sellGiftCard("Card", 200);
    open();
    drive::pictures(window, "counter_lost_gift_card");
    click("Print a lost gift card again");
    drive::grab(window, "gift_card_lost");
    EXPECT_FALSE(shows(lost.code)) << "whoever reads all of it can pay with it";
    type("Value, date or end of the code", lost.code.right(4).toLower());
    drive::press(window, Qt::Key_Return);
    EXPECT_TRUE(drive::waitUntil([&] { return printer.asked.size() == 1; }));
    EXPECT_TRUE(printer.asked.value(0).contains(lost.code));
    EXPECT_EQ(store->activity().last().text, "Gift card …" + lost.code.right(4) + " printed again: 200,00 kr. left");
}

}  // namespace
