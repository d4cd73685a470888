/*
 * Runs the first-start form against a real store. The tests type and click through SetupPage and
 * then compare two things: what the page shows, which follows the typing at once, and what the
 * store holds, which takes the form only when it is complete and sent. The country is the centre
 * of it, as currency, tax, language and labels come from it. Other tests cover restoring a backup,
 * sample data, the logo and a store that can't be written to.
 */
#include "ui/setup/setup_page.h"

#include <QBuffer>
#include <QImage>

#include "support/ui_fixture.h"

using namespace ui;

namespace {

class SetupTest : public ScreenTest {
protected:
    const AppSettings& settings() const { return store->settings(); }
};

/// Fills in what is required, by mouse.
void fillIn(SetupPage& page) {
    // The country button opens a list with a search field. "germ" narrows it so that the click
    // finds Germany in view.
    drive::type(page, "Business name", "Fixit");
    drive::type(page, "Your name", "Anna");
    drive::click(page, "Country or region");
    drive::type(page, "Search country or currency", "germ");
    drive::click(page, "Germany");
}

// Return leads from field to field and, at the last one, sends the form. No field is named or
// clicked, so the calls must follow the order of the form.
TEST_F(SetupTest, aShopIsSetUpByKeyboardAlone) {
    // The preview below contains today's date, so the clock is fixed to make it 09.03.2026.
    setNow(DateTime::local(2026, 3, 9, 10));
    SetupPage page;
    drive::show(page);
    // Types into whatever has the focus, also when that is the search field of the country list,
    // and confirms with Return.
    const auto enter = [&](const QString& text) {
        QTest::keyClicks(page.window()->focusWidget(), text);
        drive::press(page, Qt::Key_Return);
    };
    enter("  Byens Telefonhjælp ");
    enter("Anna");
    // Return on the name has opened the country list, so this text is a search and its Return
    // picks the match.
    enter("denmark");
    // The Danish formats are shown as soon as the country is chosen, before anything is stored.
    EXPECT_TRUE(drive::shows(page, "1.234,50 kr.  ·  VAT 25%  ·  09.03.2026"));
    EXPECT_TRUE(drive::shows(page, "MobilePay number"));
    enter("Torvet 1");
    for (const char* more : {"4000 Roskilde", "", ""}) enter(more);
    // Everything before the last field may only move on. The number below is the last, and its
    // Return finishes the setup.
    EXPECT_FALSE(settings().setupDone);
    enter("12345678");

    EXPECT_TRUE(settings().setupDone);
    EXPECT_EQ(settings().businessName, "Byens Telefonhjælp");
    // The one name typed becomes both the list of technicians and the default among them.
    EXPECT_EQ(settings().technicians, QStringList{"Anna"});
    EXPECT_EQ(settings().defaultTechnician, "Anna");
    // Currency, tax rate and language were never typed; they follow from choosing Denmark.
    EXPECT_EQ(settings().currency, "DKK");
    EXPECT_EQ(settings().taxRate, 25);
    EXPECT_EQ(settings().address, "Torvet 1");
    EXPECT_EQ(settings().mobilePayNumber, "12345678");
    EXPECT_EQ(settings().appLanguage(), "da");
}

// A name of blanks counts as missing. The form is stored as a whole or not at all, so the valid
// business name is held back too.
TEST_F(SetupTest, whatIsMissingIsMarkedAndNothingIsStored) {
    SetupPage page;
    drive::show(page, {700, 800});
    drive::type(page, "Business name", "Fixit");
    drive::type(page, "Your name", "   ");
    drive::click(page, "Start using Tinkerloft");
    EXPECT_TRUE(drive::shows(page, "Choose a country"));
    EXPECT_TRUE(drive::shows(page, "Fill in the fields marked in red above first."));
    // Both the name and the country are missing, and the focus goes to the upper one.
    EXPECT_EQ(page.focusWidget()->accessibleName(), "Your name");
    EXPECT_EQ(settings().businessName, "");
    EXPECT_FALSE(settings().setupDone);

    fillIn(page);
    // The warning goes once the fields are filled, without another click on the button.
    EXPECT_FALSE(drive::shows(page, "Fill in the fields marked in red above first."));
    drive::click(page, "Start using Tinkerloft");
    EXPECT_TRUE(settings().setupDone);
}

// The sample receipt follows each field while nothing is stored yet. Its tax label depends on the
// country: "VAT no." before one is chosen, "USt-IdNr." for Germany, with the number typed earlier
// kept.
TEST_F(SetupTest, theReceiptShowsWhatIsTyped) {
    SetupPage page;
    drive::show(page);
    EXPECT_TRUE(drive::shows(page, "Your business name"));
    drive::type(page, "Phone", "030 123456");
    drive::type(page, "VAT no.", "DE 1");
    EXPECT_TRUE(drive::shows(page, "Phone 030 123456"));
    EXPECT_TRUE(drive::shows(page, "VAT no. DE 1"));
    fillIn(page);
    EXPECT_TRUE(drive::shows(page, "USt-IdNr. DE 1"));
    EXPECT_FALSE(drive::shows(page, "Your business name"));
}

// Each country is put into the store before its page is built, as the page takes its starting
// country from there. Norway gets a field for mobile payments, Britain gets none, and for the
// United States the page points out that the tax rate is still open.
TEST_F(SetupTest, asksForAPaymentByPhoneOnlyWhereThereIsOne) {
    store->saveQuietly([](AppSettings& s) { s.countryCode = "NO"; });
    SetupPage norwegian;
    drive::show(norwegian);
    EXPECT_TRUE(drive::shows(norwegian, "Mobile payment number"));
    store->saveQuietly([](AppSettings& s) { s.countryCode = "GB"; });
    SetupPage british;
    drive::show(british);
    EXPECT_FALSE(drive::shows(british, "Mobile payment number"));
    drive::grab(british, "setup_british");
    store->saveQuietly([](AppSettings& s) { s.countryCode = "US"; });
    SetupPage american;
    drive::show(american);
    EXPECT_TRUE(drive::shows(american, "The rate of your sales tax is still to be set, in Settings, under Money."));
}

TEST_F(SetupTest, aShopComesBackOnItsNewComputer) {
    // This folder plays the old computer. The backup is written outside it, to the fixture's own
    // path.
    const QTemporaryDir broken;
    {
        const auto before = await(AppStore::openIn(broken.path()));
        before->updateSettings([](AppSettings& s) { s.businessName = "Corner Repairs"; });
        await(before->exportBackup(path("backup.zip")));
    }
    // The settings saved here are now a day newer than the backup. They are only a trial, so no
    // warning about replacing newer data may appear.
    passTime(days(1));
    store->saveQuietly([](AppSettings& s) { s.countryCode = "DE"; });  // tried out before
    SetupPage page;
    drive::show(page);
    // Answers the file dialog with this path, so it has to exist before the button is clicked.
    const Chooser chooser({path("backup.zip")});
    drive::click(page, "Restore backup");
    ASSERT_TRUE(drive::waitUntil([&] { return drive::shows(page, "Restore here"); })) << "nothing here is older or replaced";
    drive::click(page, "Restore here");
    EXPECT_TRUE(drive::waitUntil([&] { return settings().businessName == "Corner Repairs"; }));
    EXPECT_TRUE(drive::waitUntil([&] { return drive::shows(page, "Backup restored."); }));
    EXPECT_TRUE(settings().lastBackupAt);
}

// The samples are added on the first start only. The second click on the button must leave the
// number of customers as it was, although the same page is still open with the box ticked.
TEST_F(SetupTest, samplesComeOnlyIntoAnEmptyShop) {
    SetupPage page;
    drive::show(page);
    fillIn(page);
    const QString samples = "Add sample customers and jobs to explore";
    drive::click(page, samples);
    drive::click(page, "Start using Tinkerloft");
    EXPECT_TRUE(store->hasDemoData());

    drive::settle();
    EXPECT_FALSE(drive::find(page, samples)->isEnabled());
    const auto customers = store->customers().size();
    drive::click(page, "Start using Tinkerloft");
    EXPECT_EQ(store->customers().size(), customers);
}

TEST_F(SetupTest, nothingIsAcceptedThatWouldBeDropped) {
    // The fixture's store has the data open already, so this second one on the same data can only
    // read.
    const auto reader = open();  // another run holds the data
    ASSERT_TRUE(reader->readOnly());
    // The page works on the store set here. The inner block ends the page before the fixture's
    // store is put back, so no page is left on the reader.
    ui::setStore(reader.get());
    {
        SetupPage page;
        drive::show(page);
        fillIn(page);
        drive::click(page, "Start using Tinkerloft");
        EXPECT_FALSE(reader->settings().setupDone);
        EXPECT_TRUE(drive::shows(page, "The data is open on another computer. Nothing can be changed here."));
        // The refusal leaves the form as it was typed, so nothing has to be entered again.
        EXPECT_TRUE(drive::shows(page, "Fixit"));
    }
    ui::setStore(store.get());
}

TEST_F(SetupTest, countriesAreFoundByNameCodeAndCurrency) {
    SetupPage page;
    drive::show(page);
    drive::click(page, "Country or region");
    // Searches and returns the matches in the order of countryPresets(), whatever order the page
    // shows them in. The expected lists below are in that order.
    const auto found = [&](const QString& search) {
        drive::type(page, "Search country or currency", search);
        QStringList countries;
        for (const CountryPreset& preset : countryPresets())
            if (drive::shows(page, preset.country)) countries << preset.country;
        return countries;
    };
    // A set counts each name once. With as many presses as countries, a press that skipped a row
    // or stayed on one would leave the set too small.
    QSet<QString> passed;
    for (int i = 0; i < countryPresets().size(); ++i) {
        drive::press(page, Qt::Key_Down);
        passed << page.window()->focusWidget()->accessibleName();
    }
    EXPECT_EQ(passed.size(), countryPresets().size()) << "the arrow leads to every country";
    // A currency code finds its country too, and blanks around the search don't matter. Further
    // down, currency names, local names and spellings without accents do the same.
    EXPECT_EQ(found(" SEK "), QStringList{"Sweden"});
    EXPECT_EQ(found("de"), (QStringList{"Germany", "Denmark", "North Macedonia", "Sweden"}));
    EXPECT_EQ(found("ch"), (QStringList{"Switzerland", "Czech Republic"}));
    EXPECT_EQ(found("danm"), QStringList{"Denmark"});  // by its own name
    EXPECT_EQ(found("Suisse"), QStringList{"Switzerland"});
    EXPECT_EQ(found("espana"), QStringList{"Spain"});  // accents need not be typed
    EXPECT_EQ(found("pound"), QStringList{"United Kingdom"});
    EXPECT_EQ(found("England"), QStringList{"United Kingdom"});
    EXPECT_EQ(found("krona"), (QStringList{"Iceland", "Sweden"}));
    EXPECT_EQ(found("xyz"), QStringList());
    EXPECT_TRUE(drive::shows(page, "Not listed? Pick the closest country and adjust currency and tax in Settings."));
    // Escape leaves the list without choosing. The neutral label shows that no country was taken
    // over from the searches.
    drive::press(page, Qt::Key_Escape);
    EXPECT_TRUE(drive::shows(page, "VAT no."));  // still no country

    drive::click(page, "Country or region");
    drive::type(page, "Search country or currency", "ch");
    // Return takes the row the arrows have reached, not the text in the search field.
    drive::press(page, Qt::Key_Down);
    drive::press(page, Qt::Key_Down);
    drive::press(page, Qt::Key_Return);
    EXPECT_EQ(drive::find(page, "Country or region")->accessibleDescription(), "Switzerland");
}

// The logo is stored as soon as it is chosen, without sending the form. A file that can't be read
// must leave the former logo in place.
TEST_F(SetupTest, aLogoIsKeptWithItsShapeUntilItIsRemoved) {
    QImage wide(400, 100, QImage::Format_RGB32);
    wide.fill(Qt::darkGreen);
    ASSERT_TRUE(wide.save(path("LOGO.PNG")));
    // It has the name of a picture but only text inside, so reading it fails although the
    // extension is right.
    QFile broken(path("broken.jpg"));
    ASSERT_TRUE(broken.open(QIODevice::WriteOnly) && broken.write("no picture") > 0);
    broken.close();

    SetupPage page;
    drive::show(page);
    Chooser chooser({path("LOGO.PNG")});
    drive::click(page, "Choose logo");
    ASSERT_TRUE(drive::waitUntil([&] { return drive::shows(page, "Remove"); }));
    // 400 by 100 pixels gives an aspect of 4. The extension is stored in small letters although
    // the file is LOGO.PNG.
    EXPECT_EQ(settings().logoAspect, 4);
    EXPECT_TRUE(store->logo().endsWith(".png"));
    drive::grab(page, "setup_logo");

    chooser.paths = {broken.fileName()};
    const QString before = store->logo();
    drive::click(page, "Change logo");
    EXPECT_TRUE(drive::waitUntil([&] { return drive::shows(page, "This image could not be read. Use a PNG or JPG file."); }));
    EXPECT_EQ(store->logo(), before);

    drive::click(page, "Remove");
    EXPECT_TRUE(drive::shows(page, "No logo"));
    EXPECT_EQ(store->logo(), "");
}

/// The whole form at once, for the eye.
TEST_F(SetupTest, looks) {
    // One row for each window to draw. Rows that leave out language and scale get English at
    // normal size.
    struct Look {
        const char* name;
        QSize size;
        const char* language = "en";
        double scale = 1;
    };
    const Look looks[] = {{"setup_1280", {1280, 800}},
                          {"setup_1000", {1000, 800}},
                          {"setup_700", {700, 1700}},
                          {"setup_german", {700, 1800}, "de"},
                          {"setup_large", {700, 2000}, "de", 1.15}};
    for (const Look& look : looks) {
        // Each round starts from fresh settings. Language and scale are set before the page is
        // built, so that it is laid out with them.
        store->updateSettings([](AppSettings& fresh) { fresh = {}; });
        L10n::use(look.language);
        ui::setTextScale(look.scale);
        SetupPage page;
        drive::show(page, look.size);
        drive::grab(page, look.name);
        // Two Returns pass the business name and the name without filling them, which opens the
        // country list. Both are therefore still empty for the last picture, where the form is
        // refused.
        drive::press(page, Qt::Key_Return);
        drive::press(page, Qt::Key_Return);
        drive::grab(page, QString(look.name) + "_country");
        QTest::keyClicks(page.window()->focusWidget(), "germ");
        drive::press(page, Qt::Key_Return);
        // The button is looked up by its words in the language of this round.
        drive::click(page, ::tr("Start using Tinkerloft"));
        drive::grab(page, QString(look.name) + "_missing");
    }
    // Language and scale are global and would otherwise carry over into the tests that follow.
    L10n::use("en");
    ui::setTextScale(1);
}

}  // namespace
