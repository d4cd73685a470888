#include <QDir>
#include <QTcpServer>

#include "store/demo_data.h"
#include "support/ui_fixture.h"
#include "ui/frame/root.h"
#include "ui/pages.h"
#include "ui/shared/ui_prefs.h"

using namespace ui;

namespace {

/// What works in the background and may fail there: the shop is told, and goes on.
class EveryFailure : public ScreenTest {
protected:
    EveryFailure() {
        uiPrefs().load(folder.path());
        store->updateSettings([](AppSettings& shop) {
            shop.setupDone = true;
            shop.smtpHost = "localhost";
            shop.smtpPort = unusedPort();
            shop.smtpUser = "shop@example.com";
            shop.smtpPassword = "secret";
        });
        loadDemoData(*store);
        EXPECT_TRUE(QDir().mkpath(taken + "/and more"));
        drive::show(window);
    }
    ~EveryFailure() override {
        Navigator::of(&window).closeAll();
        drive::settle();
    }
    static int unusedPort() {
        QTcpServer server;
        server.listen(QHostAddress::LocalHost);
        return server.serverPort();
    }

    const QString taken = folder.filePath("a folder of this name");  // so no file gets it
    const Chooser chooser{{taken}};
    Root window;
};

TEST_F(EveryFailure, isTold) {
    const auto press = [this](Destination page, const char* name) {
        return [=, this] {
            settingsRequest().set(SettingsTopic::documents);
            shellGoTo().set(page);
            drive::settle();
            drive::click(window, name);
        };
    };
    const std::pair<std::function<void()>, const char*> cases[] = {
        {press(Destination::settings, "Send a test email"), "Could not reach the mail server. "},
        {press(Destination::reports, "Spreadsheet"), "Export failed: "},
        {[this] { backupNow(&window); }, "Backup failed: "},
    };
    for (const auto& [begin, told] : cases) {
        begin();
        const auto isTold = [&, told = told] {
            return std::ranges::any_of(window.findChildren<QWidget*>(), [&](const QWidget* text) {
                return text->isVisible() && text->accessibleName().startsWith(told);
            });
        };
        EXPECT_TRUE(drive::waitUntil(isTold)) << told;
    }
}

}  // namespace
