#pragma once
#include "support/desk_fixture.h"
#include "models/regions.h"
#include "ui/pages.h"
#include "ui/settings/settings_page.h"

/// The settings page of a shop, as its owner sees it.
class SettingsTest : public ScreenTest {
protected:
    enum Group { shop, money, documents, team, repairs, data, advanced };

    ~SettingsTest() override {
        if (page) ui::Navigator::of(page.get()).closeAll();
        drive::settle();
    }
    void open(Group group, QSize size = {1280, 900}) {
        ui::settingsGroupRequest().set(group);
        if (!page) page = std::make_unique<ui::SettingsPage>();
        drive::show(*page, size);
    }
    void click(const QString& name) { drive::click(*page, name); }
    void type(const QString& field, const QString& text) { drive::type(*page, field, text); }
    void choose(const QString& picker, const QString& option) { drive::choose(*page, picker, option); }
    bool shows(const QString& text) { return drive::shows(*page, text); }
    bool waitFor(const QString& text) {
        return drive::waitUntil([&] { return shows(text); }, 10000);
    }
    const AppSettings& settings() const { return store->settings(); }
    void change(const std::function<void(AppSettings&)>& edit) {
        store->updateSettings(edit);
        drive::settle();
    }

    std::unique_ptr<ui::SettingsPage> page;
};
