#include "settings_fixture.h"

namespace {

TEST_F(SettingsTest, TheShopIsDescribedKeystrokeByKeystroke) {
    open(shop);
    type("Business name", " Fixit ");
    EXPECT_EQ(settings().businessName, "Fixit");
    EXPECT_EQ(textOf("Business name"), " Fixit ");
    change([](AppSettings& settings) { settings.city = "Roskilde"; });  // by another PC
    EXPECT_EQ(textOf("Postcode and city"), "Roskilde");

    const QString tooLong = "This link is too long for a QR code. Use the short link from your Google Business Profile.";
    const QString noWebAddress = "This is not a link that starts with https://. No QR code is printed.";
    const std::pair<QString, QString> links[] = {
        {"https://g.page/fixit", "Paste the link to your Google review page. A QR code is printed on receipts."},
        {"http://g.page/fixit", noWebAddress},
        {"https://localhost", noWebAddress},
        {"https://g.page/" + QString(136, 'x'), tooLong},
    };
    for (const auto& [link, note] : links) {
        type("Review link", link);
        EXPECT_EQ(drive::findField(*page, "Review link")->accessibleDescription(), note) << link.toStdString();
    }

    EXPECT_FALSE(shows("Show getting started again"));
    change([](AppSettings& settings) { settings.hideGetReady = true; });
    click("Show getting started again");
    EXPECT_FALSE(settings().hideGetReady);
    EXPECT_FALSE(shows("Show getting started again"));
}

TEST_F(SettingsTest, CheckInTermsFollowTheirTextThroughChangesElsewhere) {
    change([](AppSettings& settings) { settings.intakeTerms = {"A", "B", "C"}; });
    open(documents);
    const auto answer = [&](const QString& text) {
        type("The customer accepts…", text);
        click("Save");
    };
    click("B");
    change([](AppSettings& settings) { settings.intakeTerms.removeFirst(); });
    answer("B2");
    EXPECT_EQ(settings().intakeTerms, (QStringList{"B2", "C"}));
    click("C");
    answer("  ");
    click("C");
    change([](AppSettings& settings) { settings.intakeTerms = {"B2"}; });
    answer("C2");
    EXPECT_TRUE(shows("Someone changed this meanwhile. Check it and try again."));
    EXPECT_EQ(settings().intakeTerms, QStringList{"B2"});

    drive::findAll(*page, "Remove").value(0)->setFocus();
    drive::press(*page, Qt::Key_Return);
    click("Remove");
    click("Use the standard terms");
    EXPECT_EQ(settings().intakeTerms, AppSettings::defaultIntakeTerms());
}

}  // namespace
