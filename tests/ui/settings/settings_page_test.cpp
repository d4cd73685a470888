#include "settings_fixture.h"

using namespace ui;

namespace {

/// What is set with each field, switch, box and drop-down of the open group.
QStringList settingsIn(QWidget& group) {
    QStringList names;
    for (QWidget* widget : group.findChildren<QWidget*>())
        if (widget->inherits("QLineEdit") || widget->inherits("QPlainTextEdit") || dynamic_cast<MarkWidget*>(widget) ||
            dynamic_cast<PickerWidget*>(widget))
            names << widget->accessibleName();
    names.removeAll("Search settings");
    return names;
}

TEST_F(SettingsTest, EverySettingIsFoundByItsName) {
    for (int group = 0; group <= int(advanced); ++group) {
        open(Group(group), {700, 900});
        const SettingsGroup open = settingsGroups()[size_t(group)];
        for (const QString& name : settingsIn(*page))
            EXPECT_TRUE(open.found(name.section(" (", 0, 0))) << open.title.toStdString() << ": " << name.toStdString();
    }
}

TEST_F(SettingsTest, SearchShowsWhereTheMatchesAre) {
    open(team);
    change([](AppSettings& settings) { settings.taxName = "GST"; });
    const struct {
        const char *query, *group, *matches;
    } cases[] = {
        {"team", "Team", "People, roles and PINs"},
        {" NUMBER ", "Money", "Number format · Invoice number prefix · Job number prefix"},
        {"gst", "Money", "GST · Tax name (VAT, GST, Sales tax…) · Prices include GST"},
        {"  ", "Repairs", "Margins, deposits, call-out fees and warnings"},
        {"screens for customers", nullptr, "No settings match \"screens for customers\"."},  // which need the shop network
        {"xyz ", nullptr, "No settings match \"xyz\"."},
    };
    for (const auto& [query, group, matches] : cases) {
        type("Search settings", query);
        EXPECT_TRUE(shows(matches)) << query;
        if (group) EXPECT_TRUE(shows(group)) << query;
    }
    EXPECT_FALSE(shows("Repairs"));
    type("Search settings", "quotes valid");
    click("Money");
    EXPECT_TRUE(drive::waitUntil([&] { return !drive::find(*page, "Quotes valid for (days)")->visibleRegion().isEmpty(); }))
        << "it lies far down";
    type("Search settings", "api token");
    click("Documents and messages");
    EXPECT_TRUE(drive::waitUntil([&] { return !drive::find(*page, "SMS provider")->visibleRegion().isEmpty(); }))
        << "it comes with a provider";
    type("Search settings", "default warranty");
    drive::press(*page, Qt::Key_Return);
    EXPECT_TRUE(shows("Default warranty (days)"));
}

TEST_F(SettingsTest, ANarrowWindowGoesFromTheListToAGroupAndBack) {
    open(repairs, {700, 800});
    EXPECT_FALSE(shows("Search settings"));
    click("Settings");
    type("Search settings", "warranty");
    click("Documents and messages");
    type("Default warranty (days)", "30");
    drive::press(*page, Qt::Key_Escape);
    EXPECT_EQ(textOf("Search settings"), "warranty");
    EXPECT_EQ(settings().defaultWarrantyDays, 30);

    settingsRequest().set(data);  // asked for from elsewhere while the page is open
    drive::settle();
    EXPECT_TRUE(shows("Automatic backup"));
    EXPECT_FALSE(settingsRequest().get());
}

TEST_F(SettingsTest, WithoutTheRightOnlyTheLanguageCanBeChanged) {
    await(store->setPin("Anna", "1234"));
    await(store->setPin("Bo", "4321"));
    change([](AppSettings& settings) { settings.staff["Anna"].owner = settings.staffLock = true; });
    ASSERT_TRUE(await(store->signIn("Bo", "4321")));
    open(data);
    EXPECT_FALSE(shows("Search settings"));
    EXPECT_FALSE(shows("Data"));
    EXPECT_TRUE(shows("Other settings need the permission \"Change prices and settings\". Ask the owner."));
    choose("App language", "Deutsch");
    EXPECT_EQ(settings().language, "de");

    change([](AppSettings& settings) { settings.staff["Bo"].permissions << Permission::prices; });
    EXPECT_TRUE(shows("Search settings"));
}

}  // namespace
