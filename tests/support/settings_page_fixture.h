#pragma once
#include "support/ui_fixture.h"
#include "ui/pages.h"
#include "ui/settings/settings_page.h"

/// The settings page with one of its groups open.
class SettingsPageTest : public ScreenTest {
protected:
    using Group = ui::SettingsTopic;
    using enum ui::SettingsTopic;

    ~SettingsPageTest() override { leave(); }

    void open(Group group, QSize size = {1280, 900}) {
        ui::settingsRequest().set(group);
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
    bool isEnabled(const QString& control) { return drive::isFree(*page, control); }
    QString textOf(const QString& field) {
        const QWidget* editor = drive::findField(*page, field);
        return editor->property(editor->inherits("QLineEdit") ? "text" : "plainText").toString();
    }
    const AppSettings& settings() const { return store->settings(); }
    void change(const std::function<void(AppSettings&)>& edit) {
        store->updateSettings(edit);
        drive::settle();
    }

    std::unique_ptr<ui::SettingsPage> page;
};
