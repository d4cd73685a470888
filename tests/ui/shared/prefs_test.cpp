#include "messaging/http_client.h"
#include "support/await.h"
#include "support/kit_driver.h"
#include "ui/shared/ui_prefs.h"
#include "ui/shared/updates.h"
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

// ---- newer versions ----------------------------------------------------------------------------------

TEST(Updates, compareThreeNumbers) {
    for (const char* newer : {"2.0.1", "2.1", "3", "v2.1", "2.0.1-rc2", "2.0.10"}) EXPECT_GT(compareVersions(newer), 0) << newer;
    for (const char* same : {"2.0.0", "2.0.0+7", "2.0.0.9", "2"}) EXPECT_EQ(compareVersions(same), 0) << same;
    for (const char* older : {"1.9.9", "", "x"}) EXPECT_LT(compareVersions(older), 0) << older;
}

TEST(Updates, areOfferedWithASafeAddress) {
    struct Feed : HttpClient {
        HttpAnswer answer;
        Task<HttpAnswer> send(HttpRequest request) override {
            EXPECT_EQ(request.url, QUrl(makerSite() + "/latest.json"));
            co_return answer;
        }
    } feed;
    setHttpClient(&feed);
    const auto found = [&](int status, const char* json) {
        feed.answer = {status, json};
        availableUpdate().set({});
        await(checkForUpdate());
        return availableUpdate().get().value_or(UpdateInfo{}).url;
    };
    EXPECT_EQ(found(200, R"({"version":"2.1","platforms":{"windows":"https://a.example/w"},"download":"https://a.example/d"})"),
              "https://a.example/w");
    EXPECT_EQ(found(200, R"({"version":2.5,"platforms":{"windows":null},"download":"https://a.example/d"})"),
              "https://a.example/d");
    for (const char* unsafe : {"http://a.example/d", "file:///etc/passwd", "javascript:x", "https:", ""})
        EXPECT_EQ(found(200, ("{\"version\":\"3\",\"download\":\"" + std::string(unsafe) + "\"}").c_str()), makerSite())
            << unsafe;
    for (const char* nothing : {"", "[]", "{}", R"({"version":"2.0.0"})"}) EXPECT_EQ(found(200, nothing), "") << nothing;
    EXPECT_EQ(found(404, R"({"version":"3"})"), "");
    setHttpClient(nullptr);
    availableUpdate().set({});
}
