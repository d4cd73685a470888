#include "models/regions.h"
#include "panels_fixture.h"

namespace {

TEST_F(PanelsTest, BankDetailsAreCheckedWhileTheyAreTyped) {
    open(money);
    const QString wrong = "Check the IBAN: the check digits do not match";
    type("IBAN", "dk67 1234 5678 9012 34");
    EXPECT_EQ(settings().iban, "DK6712345678901234");
    EXPECT_NE(noteOf("IBAN"), wrong);
    leaveField();
    EXPECT_EQ(textOf("IBAN"), "DK67 1234 5678 9012 34");
    type("IBAN", "DK6712345698901234");
    EXPECT_EQ(noteOf("IBAN"), wrong);
    type("IBAN", "");
    EXPECT_EQ(noteOf("IBAN"), "");

    const QString bic = "BIC / SWIFT (optional)";
    const std::pair<const char*, bool> cases[] = {
        {"abcdefgh", true}, {"ABCDEFGH123", true}, {"ABCDEFG", false}, {"ABCD EFGH X", false}};
    for (const auto& [text, right] : cases) {
        type(bic, text);
        EXPECT_EQ(noteOf(bic).isEmpty(), right) << text;
        EXPECT_EQ(settings().bic, text);
    }
}

TEST_F(PanelsTest, TheCounterIsSetUp) {
    setNow(DateTime::local(2026, 3, 9, 15));
    open(money);
    EXPECT_EQ(noteOf("Receipt number prefix"), "Next: R-2026-00001");
    type("Receipt number prefix", " ");
    EXPECT_EQ(noteOf("Receipt number prefix"), "Next: 2026-00001");

    const QString warning = "Choose which payment method is cash, so the day count knows what is in the drawer.";
    EXPECT_FALSE(shows(warning));
    change([](AppSettings& settings) { settings.paymentMethods = {"Card", "Notes and coins"}; });
    EXPECT_TRUE(shows(warning));
    drive::grab(*page, "settings_money");
    choose("Cash payment method", "Notes and coins");
    EXPECT_FALSE(shows(warning));
    EXPECT_EQ(settings().cashMethod, "Notes and coins");

    const QString points =
        "Customers earn points on what they pay for repairs and counter sales. On the customer, whole points turn into credit "
        "for the next visit.";
    EXPECT_EQ(textOf("Float in the drawer (EUR)"), "");
    type("1 point for every (EUR)", "100");
    EXPECT_FALSE(shows(points));
    type("A point is worth (EUR)", "1,5");
    EXPECT_EQ(settings().pointValue, 1.5);
    EXPECT_TRUE(shows(points));
}

TEST_F(PanelsTest, CashIsRoundedToCoinsThatExist) {
    open(money);
    choose("Round cash payments to", "0,05 €");
    EXPECT_EQ(settings().cashRounding, 0.05);
    change([](AppSettings& settings) { settings.applyCurrency("JPY"); });
    click("Round cash payments to");
    EXPECT_FALSE(shows("¥0"));
    click("No rounding");
    EXPECT_EQ(settings().cashRounding, 0);
    change([](AppSettings& settings) { settings.applyCurrency("HUF"); });
    choose("Round cash payments to", "5 Ft");
    EXPECT_EQ(settings().cashRounding, 5);
}

TEST_F(PanelsTest, RulesNameTheShopsUnits) {
    change([](AppSettings& settings) { settings.pricesIncludeTax = false; });
    open(repairs, {1280, 900});
    EXPECT_EQ(textOf("Deposit (% of the total)"), "30");
    EXPECT_EQ(textOf("Minimum margin on a job (%)"), "");
    EXPECT_EQ(noteOf("Ask for a deposit from (EUR)"), "Job total incl. VAT; empty = never");
    type("Call-out fee (EUR, excl. VAT)", "12.5");
    EXPECT_EQ(settings().calloutFee, 12.5);
    type("Travel per km (EUR, excl. VAT)", "2");
    click("Distances in miles");
    EXPECT_EQ(textOf("Travel per mile (EUR, excl. VAT)"), "2");
    drive::grab(*page, "settings_repairs");
}

/// For the eye: long words and large letters in a small window.
TEST_F(PanelsTest, FitASmallWindow) {
    L10n::use("de");
    ui::setTextScale(1.3);
    change([](AppSettings& settings) {
        settings.smsProvider = "twilio";
        settings.applyPreset(*presetFor("DE"));
    });
    for (const Group group : {money, documents, repairs, advanced}) {
        open(group, {800, 3000});
        drive::grab(*page, "settings_small_" + QString::number(int(group)));
        for (const QWidget* widget : page->findChildren<QWidget*>())
            EXPECT_LE(widget->isVisible() ? widget->mapTo(page.get(), QPoint(widget->width(), 0)).x() : 0, 800)
                << widget->accessibleName().toStdString();
    }
    ui::setTextScale(1);
    L10n::use("en");
}

}  // namespace
