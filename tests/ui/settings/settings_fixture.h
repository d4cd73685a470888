#pragma once
#include "models/regions.h"
#include "support/ui_fixture.h"
#include "ui/pages.h"
#include "ui/settings/settings_page.h"
#include "ui/shared/common.h"

/// The settings page of a shop in Denmark, as its owner sees it.
class SettingsTest : public ScreenTest {
protected:
    enum Group { shop, money, documents, team, repairs, data, advanced };

    SettingsTest() {
        ui::setFriendlyError([](const std::exception_ptr& error) { return ui::friendlyError(error); });
        store->updateSettings([](AppSettings& settings) {
            settings.applyPreset(*presetFor("DK"));
            settings.setupDone = true;
            settings.technicians = {"Anna", "Bo"};
            settings.defaultTechnician = "Anna";
        });
    }
    ~SettingsTest() override { leave(); }

    void open(Group group, QSize size = {1280, 900}) {
        ui::settingsGroupRequest().set(group);
        if (!page) page = std::make_unique<ui::SettingsPage>();
        drive::show(*page, size);
    }
    void leave() {
        if (page) ui::Navigator::of(page.get()).closeAll();
        drive::settle();
        page.reset();
    }
    void click(const QString& name) { drive::click(*page, name); }
    void type(const QString& field, const QString& text) { drive::type(*page, field, text); }
    void choose(const QString& picker, const QString& option) { drive::choose(*page, picker, option); }
    bool shows(const QString& text) { return drive::shows(*page, text); }
    bool waitFor(const QString& text) {
        return drive::waitUntil([&] { return shows(text); }, 10000);
    }
    QString textOf(const QString& field) { return drive::findField(*page, field)->property("text").toString(); }
    bool isEnabled(const QString& control) { return drive::find(*page, control)->isEnabled(); }
    const AppSettings& settings() const { return store->settings(); }
    void change(const std::function<void(AppSettings&)>& edit) {
        store->updateSettings(edit);
        drive::settle();
    }
    QStringList logged() const {
        QStringList lines;
        for (const ActivityEntry& entry : store->activity()) lines << entry.text;
        return lines;
    }

    std::unique_ptr<ui::SettingsPage> page;
};
