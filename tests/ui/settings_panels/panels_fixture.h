#pragma once
#include "support/ui_fixture.h"
#include "ui/pages.h"
#include "ui/settings/settings_page.h"

/// The settings page with one of its groups open.
class PanelsTest : public ScreenTest {
protected:
    enum Group { shop, money, documents, team, repairs, data, advanced };

    ~PanelsTest() override {
        if (page) ui::Navigator::of(page.get()).closeAll();
        drive::settle();
        page.reset();
    }

    void open(Group group, QSize size = {1280, 2400}) {
        ui::settingsGroupRequest().set(group);
        if (!page) page = std::make_unique<ui::SettingsPage>();
        drive::show(*page, size);
    }
    void click(const QString& name) { drive::click(*page, name); }
    void type(const QString& field, const QString& text) { drive::type(*page, field, text); }
    void choose(const QString& picker, const QString& option) { drive::choose(*page, picker, option); }
    void leaveField() { drive::press(*page, Qt::Key_Tab); }
    bool shows(const QString& text) { return drive::shows(*page, text); }
    bool waitFor(const QString& text) {
        return drive::waitUntil([&] { return shows(text); });
    }
    bool isEnabled(const QString& control) { return drive::find(*page, control)->isEnabled(); }
    QString textOf(const QString& field) {
        const QWidget* editor = drive::findField(*page, field);
        return editor->property(editor->inherits("QLineEdit") ? "text" : "plainText").toString();
    }
    /// What stands below a field: its error or its help.
    QString noteOf(const QString& field) { return drive::findField(*page, field)->accessibleDescription(); }
    const AppSettings& settings() const { return store->settings(); }
    void change(const std::function<void(AppSettings&)>& edit) {
        store->updateSettings(edit);
        drive::settle();
    }

    std::unique_ptr<ui::SettingsPage> page;
};
