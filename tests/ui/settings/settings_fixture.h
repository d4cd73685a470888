#pragma once
#include "models/regions.h"
#include "support/settings_page_fixture.h"
#include "ui/shared/common.h"

/// The settings page of a shop in Denmark, as its owner sees it.
class SettingsTest : public SettingsPageTest {
protected:
    SettingsTest() {
        ui::setFriendlyError([](const std::exception_ptr& error) { return ui::friendlyError(error); });
        store->updateSettings([](AppSettings& settings) {
            settings.applyPreset(*presetFor("DK"));
            settings.setupDone = true;
            settings.technicians = {"Anna", "Bo"};
            settings.defaultTechnician = "Anna";
        });
    }
    QStringList logged() const {
        QStringList lines;
        for (const ActivityEntry& entry : store->activity()) lines << entry.text;
        return lines;
    }
};
