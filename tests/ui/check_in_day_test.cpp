#include <gmock/gmock.h>

#include "check_in_fixture.h"
#include "data/device_catalogue.h"
#include "data/smtp_client.h"
#include "desk_fixture.h"
#include "reports/document_outlet.h"
#include "support/http_test_server.h"
#include "support/smtp_test_server.h"
#include "ui/job_flows.h"

using namespace ui;
using testing::HasSubstr;

namespace {

/// The printer beside the counter.
class Printer : public DocumentOutlet {
public:
    Printer() { replace(this); }
    ~Printer() override { replace(nullptr); }
    QCoro::Task<bool> print(QByteArray pdf, QString name, page::Paper) override {
        EXPECT_TRUE(pdf.startsWith("%PDF"));
        printed << name;
        co_return true;
    }
    QCoro::Task<bool> share(QString) override { co_return false; }
    QCoro::Task<> reveal(QString) override { co_return; }
    QStringList printed;
};

class CheckInDay : public DeskTest {
protected:
    CheckInDay() {
        DeviceCatalog::load();
        setMailClient(&mailClient);
        store->updateSettings([&](AppSettings& s) {
            s.businessName = "Fixit";
            s.countryCode = "DK";
            s.smsProvider = "gatewayapi";
            s.smsKey = "key";
            s.smtpHost = "localhost";
            s.smtpPort = mail.serverPort();
            s.smtpUser = "shop@example.com";
            s.smtpPassword = "secret";
        });
        QImage photo(1600, 1200, QImage::Format_RGB32);
        photo.fill(QColor(60, 90, 140));
        photo.save(path("front.jpg"));
        chooser.paths = {path("front.jpg")};
    }
    ~CheckInDay() override { setMailClient(nullptr); }

    const Job& onlyJob() { return store->jobs().last(); }
    std::string lastNote() { return onlyJob().notes.last().text.toStdString(); }
    bool printed() {
        const QString number = onlyJob().number;
        return printer.printed == QStringList{"Receipt_" + number + ".pdf", "Label_" + number + ".pdf"};
    }

    // By keyboard alone.
    void keys(const QString& text) {
        QTest::keyClicks(desk.focusWidget(), text);
        drive::settle();
    }
    void tabTo(const QString& name) {
        for (int i = 0; i < 80 && desk.focusWidget()->accessibleName() != name; ++i) drive::press(desk, Qt::Key_Tab);
        ASSERT_EQ(desk.focusWidget()->accessibleName(), name);
    }
    void choose(const QString& name) {
        tabTo(name);
        drive::press(desk, Qt::Key_Space);
    }

    Chooser chooser;
    Printer printer;
    HttpTestServer sms;
    RedirectedHttpClient httpClient{sms};
    SmtpTestServer mail{SmtpTestServer::startTls};
    SmtpClient mailClient{TestCertificate::forLocalhost().certificate.toPem()};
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
    click("Pattern");
    click("Draw pattern");
    QWidget& pad = *drive::find(desk, "Draw the unlock pattern");
    const double third = pad.width() / 3.0;
    drag(pad, {QPointF(0.5, 0.5) * third, QPointF(2.5, 0.5) * third, QPointF(2.5, 2.5) * third});
    click("Save");
    click("Choose photo files");
    ASSERT_TRUE(waitFor("Remove"));
    click("Customer signs and finish");
    QWidget& paper = *drive::find(desk, "Customer signature");
    const QSize signedSize = paper.size() * 2;
    drag(paper, {{60, 200}, {120, 120}, {200, 220}, {260, 150}});
    click("Done");

    ASSERT_TRUE(drive::waitUntil([&] { return store->jobs().size() == 1 && printed(); }, 10000));
    EXPECT_TRUE(shows(onlyJob().number)) << "the job's page is open";
    EXPECT_EQ(onlyJob().photos.size(), 1);
    EXPECT_EQ(onlyJob().unlockPattern, "1-2-3-6-9");
    EXPECT_EQ(QImage(store->mediaFile(onlyJob().intakeSignature)).size(), signedSize);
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
    ASSERT_TRUE(drive::waitUntil([&] { return store->jobs().size() == 1 && printed(); }, 10000));

    choose("Change status");
    while (desk.focusWidget()->accessibleName() != "Ready to collect") drive::press(desk, Qt::Key_Down);
    drive::press(desk, Qt::Key_Return);
    ASSERT_TRUE(waitFor("Ready to collect: SMS sent to Anna Berg"));
    choose("Message customer");
    choose("SMS");
    ASSERT_TRUE(waitFor("SMS sent to 20 30 40 50"));
    drive::press(desk, Qt::Key_Escape);
    EXPECT_TRUE(ended);
}

TEST_F(CheckInDay, anAbandonedCheckInLeadsNowhere) {
    showDesk();
    start(startNewJob(&desk));
    click("Cancel");
    EXPECT_TRUE(ended);
    EXPECT_TRUE(store->jobs().isEmpty() && printer.printed.isEmpty());
}

}  // namespace
