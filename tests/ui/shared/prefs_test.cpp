#include "support/await.h"
#include "support/kit_driver.h"
#include "ui/shared/ui_prefs.h"
#include "util/files.h"

using namespace ui;

// ---- what this computer remembers --------------------------------------------------------------

TEST(UiPrefs, keepTheLastStateOnDisk) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("ui_prefs.json");
    const auto content = [&] {
        QFile stored(file);
        return stored.open(QIODevice::ReadOnly) ? stored.readAll() : QByteArray();
    };
    UiPrefs prefs;
    prefs.setDetailsHidden(true);  // no folder yet
    prefs.load(folder.path());
    EXPECT_FALSE(prefs.detailsHidden());
    prefs.setSidebarHidden(true);
    prefs.setSidebarHidden(false);
    prefs.setBackupCopyDir("  ");
    prefs.setDetailsHidden(true);
    prefs.waitUntilSaved();
    EXPECT_EQ(content(), R"({"sidebarHidden":false,"detailsHidden":true})");

    prefs.setBackupCopyDir(" /mnt/copies ");
    prefs.destination = Destination::counter;
    prefs.save();
    prefs.waitUntilSaved();
    UiPrefs next;
    next.load(folder.path());
    EXPECT_TRUE(next.detailsHidden());
    EXPECT_EQ(next.backupCopyDir(), "/mnt/copies");
    EXPECT_EQ(next.destination, Destination::counter);
}

TEST(UiPrefs, takeDefaultsForWhatIsDamaged) {
    const QTemporaryDir folder;
    for (const char* text : {"", "{", "[1]", R"({"sidebarHidden":"true","detailsHidden":1,"backupCopyDir":5,"page":99})"}) {
        writeFile(folder.filePath("ui_prefs.json"), text);
        UiPrefs prefs;
        prefs.load(folder.path());
        EXPECT_FALSE(prefs.sidebarHidden() || prefs.detailsHidden()) << text;
        EXPECT_EQ(prefs.backupCopyDir(), "");
        EXPECT_LE(prefs.destination, Destination::schematics);
    }
}
