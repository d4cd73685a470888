#pragma once
#include "support/settings_page_fixture.h"

/// The settings page, high enough to show whole panels.
class PanelsTest : public SettingsPageTest {
protected:
    void open(Group group, QSize size = {1280, 2400}) { SettingsPageTest::open(group, size); }
    void leaveField() { drive::press(*page, Qt::Key_Tab); }
    /// What stands below a field: its error or its help.
    QString noteOf(const QString& field) { return drive::findField(*page, field)->accessibleDescription(); }
};
