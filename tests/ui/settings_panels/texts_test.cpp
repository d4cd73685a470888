/*
 * Checks the editor for message texts and the About part of the settings. The first test edits one
 * message and compares the field, the preview and the stored templates. The second catches the
 * links that would leave the program and walks through the licence list.
 */
#include <QDesktopServices>

#include "insights/message_templates.h"
#include "messaging/updates.h"
#include "panels_fixture.h"
#include "ui/settings/panels/license_page.h"

namespace {

// A template is stored only while it differs from the standard text. Each step goes on from the
// text the step before left behind.
TEST_F(PanelsTest, AMessageIsRewordedAndReset) {
    const QString standard = defaultTemplate(MessageKind::ready);
    open(documents);
    click("Ready to collect");
    EXPECT_EQ(textOf("Message"), standard);
    // The text is still the standard one, so there is nothing to lose and no question is asked.
    click("Reset to default");
    EXPECT_FALSE(shows("Reset this message?"));

    // Return makes a line break inside the message. The preview joins the lines with a blank,
    // while the stored text keeps "\n".
    type("Message", "Come by,");
    drive::press(*page, Qt::Key_Return);
    QTest::keyClicks(page->window()->focusWidget(), "{first_name}");
    drive::settle();
    EXPECT_TRUE(shows("Come by, {first_name}"));
    drive::grab(*page, "settings_message");
    click("Reset to default");
    ASSERT_TRUE(shows("Reset this message?"));
    click("Cancel");
    EXPECT_EQ(settings().messageTemplates.value("ready"), "Come by,\n{first_name}");
    // The first click opens the question, and the second hits the button of the same name inside
    // it.
    click("Reset to default");
    click("Reset to default");  // the question's
    EXPECT_TRUE(settings().messageTemplates.isEmpty());
    EXPECT_EQ(textOf("Message"), standard);

    QWidget* field = drive::findField(*page, "Message");
    field->setFocus();
    // Typing a letter and deleting it leads back to the standard text, so the entry has to
    // disappear instead of staying as a copy.
    QTest::keyClick(field, Qt::Key_X);
    EXPECT_FALSE(settings().messageTemplates.isEmpty());
    QTest::keyClick(field, Qt::Key_Backspace);
    EXPECT_TRUE(settings().messageTemplates.isEmpty()) << "an own text has one language and no words for other cases";

    // What is sent falls back to the standard text and the preview shows it, but the field is not
    // refilled under the user's hands.
    type("Message", "");
    EXPECT_EQ(messageTemplate(MessageKind::ready, settings()), standard);
    EXPECT_TRUE(shows(standard.simplified()));
    EXPECT_EQ(textOf("Message"), "") << "who empties a field wants to write another text";

    // Only the misspelt placeholder is named; {device} is known and passes.
    type("Message", "Hi {frist_name}, your {device} is ready.");
    EXPECT_EQ(drive::findField(*page, "Message")->accessibleDescription(), "Nothing can be filled in for {frist_name}.");
    drive::grab(*page, "settings_message_misspelt");
}

// Takes the place of the web browser and the mail program by catching the addresses Qt is asked to
// open. It must outlive the clicks, and it unregisters itself so that Qt keeps no handler to a
// dead object.
class Browser : public QObject {
    Q_OBJECT
public:
    Browser() {
        for (const char* scheme : {"https", "mailto"}) QDesktopServices::setUrlHandler(scheme, this, "open");
    }
    ~Browser() override {
        for (const char* scheme : {"https", "mailto"}) QDesktopServices::unsetUrlHandler(scheme);
    }
    // Qt calls this by the name given to setUrlHandler, which is why it has to be invokable. Full
    // encoding keeps the blank as %20, as the test compares it.
    Q_INVOKABLE void open(const QUrl& url) { opened << url.toString(QUrl::FullyEncoded); }
    QStringList opened;
};

TEST_F(PanelsTest, AboutLeadsToTheMakerAndToEveryLicence) {
    const Browser browser;
    open(advanced, {1280, 1600});
    EXPECT_TRUE(shows("Version " + ownVersion()));
    click("Website");
    click("Contact support");
    ASSERT_EQ(browser.opened.size(), 2);
    EXPECT_EQ(browser.opened[0], makerSite());
    EXPECT_TRUE(browser.opened[1].endsWith("?subject=Tinkerloft%20" + ownVersion()));

    click("Third-party licences");
    drive::grab(*page, "licences");
    for (const ui::ThirdPartyLicense& license : ui::thirdPartyLicenses()) {
        EXPECT_TRUE(shows(license.name));
        // The word stem matches "WARRANTY" as well as "warranties", and a licence whose text
        // failed to load would not contain it.
        EXPECT_TRUE(license.text().contains("WARRANT", Qt::CaseInsensitive)) << license.name.toStdString();
    }
    click("Qt");
    EXPECT_TRUE(shows("Qt"));
    drive::grab(*page, "licence");
}

}  // namespace

#include "texts_test.moc"
