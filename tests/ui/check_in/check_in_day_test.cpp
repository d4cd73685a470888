#include <gmock/gmock.h>

#include "rules/device_catalogue.h"
#include "support/check_in_fixture.h"
#include "support/message_fixture.h"
#include "ui/pages.h"

using namespace ui;
using testing::HasSubstr;

namespace {

class CheckInDay : public MessageTest {
protected:
    CheckInDay() {
        DeviceCatalog::load();
        useAccounts();
    }

    const Job& onlyJob() { return store->jobs().last(); }
    std::string lastNote() { return onlyJob().notes.last().text.toStdString(); }
    bool isDone() { return store->jobs().size() == 1 && printer.gotPapersOf(onlyJob()); }

    // By keyboard alone.
    void keys(const QString& text) {
        QTest::keyClicks(desk.focusWidget(), text);
        drive::settle();
    }
    void tabTo(const QString& name) { drive::tabTo(desk, name); }
    void choose(const QString& name) {
        tabTo(name);
        drive::press(desk, Qt::Key_Space);
    }

    Chooser chooser{{aPhoto(path("front.jpg"))}};
    Printer printer;
};

class CheckInDayAt : public CheckInDay, public testing::WithParamInterface<int> {};

TEST_P(CheckInDayAt, aNewCustomerLeavesWithReceiptAndMessage) {
    showDesk({GetParam(), 800});
    start(startNewJob(&desk));
    type("Name, phone or email", "Anna Berg");
    click("New customer: Anna Berg");
    type("Phone", "20 30 40 50");
    type("Email", "anna@example.com");
    type("Model", "iphone 15");
    click("Apple iPhone 15");
    click("Cracked screen");
    click("Case");
    click("Charger");
    drawPattern(desk);
    click("Save");
    click("Choose photo files");
    ASSERT_TRUE(waitFor("Remove"));
    const QSize paper = sign(desk);
    click("Done");

    ASSERT_TRUE(drive::waitUntil([&] { return isDone(); }, 10000));
    EXPECT_TRUE(shows(onlyJob().number)) << "the job's page is open";
    EXPECT_EQ(onlyJob().photos.size(), 1);
    EXPECT_EQ(onlyJob().unlockPattern, "1-2-3-6-9");
    EXPECT_EQ(QImage(store->mediaFile(onlyJob().intakeSignature)).size(), paper * 2);
    drive::grab(desk, QString("day_%1_job").arg(GetParam()));

    click("Message customer");
    click("SMS");
    ASSERT_TRUE(waitFor("SMS sent to 20 30 40 50"));
    EXPECT_THAT(sms.body().toStdString(), HasSubstr("we have received your Apple iPhone 15"));
    EXPECT_THAT(lastNote(), HasSubstr("SMS"));
    drive::grab(desk, QString("day_%1_told").arg(GetParam()));

    click("Message customer");
    click("Send email");
    ASSERT_TRUE(waitFor("Email sent to anna@example.com"));
    EXPECT_THAT(mail.message.toStdString(), HasSubstr("we have received your Apple iPhone 15"));
    EXPECT_FALSE(ended);
    click("Back");
    EXPECT_TRUE(ended);
}
INSTANTIATE_TEST_SUITE_P(Widths, CheckInDayAt, testing::Values(1280, 800, 600));

TEST_F(CheckInDay, needsNoMouse) {
    showDesk();
    start(startNewJob(&desk));
    keys("Anna Berg");
    drive::press(desk, Qt::Key_Return);
    keys("20 30 40 50");
    tabTo("Model");
    keys("iphone 15");
    drive::press(desk, Qt::Key_Return);
    choose("Cracked screen");
    choose("Save without signature");
    ASSERT_TRUE(drive::waitUntil([&] { return isDone(); }, 10000));

    choose("Change status");
    while (desk.focusWidget()->accessibleName() != "Ready to collect") drive::press(desk, Qt::Key_Down);
    drive::press(desk, Qt::Key_Return);
    ASSERT_TRUE(waitFor("Ready to collect: SMS sent to Anna Berg"));
    choose("Message customer");
    choose("SMS");
    ASSERT_TRUE(waitFor("SMS sent to 20 30 40 50"));
    drive::press(desk, Qt::Key_Escape);
    EXPECT_TRUE(ended);

    start(startNewJob(&desk));
    keys("Anna");
    drive::press(desk, Qt::Key_Return);
    choose("Apple iPhone 15");
    keys("Battery");
    choose("Save without signature");
    ASSERT_TRUE(drive::waitUntil([&] { return store->jobs().size() == 2; }, 10000));
    EXPECT_EQ(onlyJob().problem, "Battery");
}

TEST_F(CheckInDay, anAbandonedCheckInLeadsNowhere) {
    showDesk();
    start(startNewJob(&desk));
    click("Cancel");
    EXPECT_TRUE(ended);
    EXPECT_TRUE(store->jobs().isEmpty() && printer.asked.isEmpty());
}

}  // namespace
