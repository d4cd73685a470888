#include "settings_fixture.h"

#include "store/demo_data.h"

using namespace ui;

namespace {

TEST_F(SettingsTest, DISABLED_pictures) {
    loadDemoData(*store);
    change([](AppSettings& s) {
        s.technicians = {"Anna Maria Berg", "Bo", "Carl"};
        s.defaultTechnician = "Bo";
        s.applyPreset(*presetFor("DK"));
        s.hideGetReady = true;
    });
    for (const QSize size : {QSize(1280, 2200), QSize(800, 2600)})
        for (int group = 0; group < 7; ++group) {
            open(Group(group), size);
            drive::grab(*page, QString("settings_%1_%2").arg(size.width()).arg(group));
        }
}

}  // namespace
