#include "support/desk_fixture.h"
#include "support/linked_pc.h"
#include "support/test_cameras.h"
#include "ui/link/link_dot.h"
#include "ui/link/qr_view.h"
#include "ui/pages.h"

namespace {

TEST(LinkDot, saysHowTheNetworkStands) {
    using C = MemberConnection;
    struct Case {
        LinkView view;
        const char* text;
    };
    const Case cases[] = {
        {{}, "none"},
        {{.connection = C::removed}, "This device was removed from the shop."},
        {{.role = LinkRole::member, .connection = C::connected, .waiting = 3}, "Connected"},
        {{.role = LinkRole::member, .connection = C::offline, .waiting = 1}, "Working offline · 1 change waiting"},
        {{.role = LinkRole::member, .connection = C::mainOff}, "Main computer is off"},
        {{.role = LinkRole::main, .devices = 1}, "1 device connected"},
        {{.role = LinkRole::main, .otherMain = true, .mainBlocked = true},
         "The data can't be saved on this computer right now. The other devices wait until it can."},
    };
    for (const Case& one : cases) {
        const auto dot = ui::linkDot(one.view);
        EXPECT_EQ((dot ? dot->text : "none").toStdString(), one.text);
    }
}

class JoinPageTest : public DeskTest {};

TEST_F(JoinPageTest, onlySixDigitsAreTried) {
    showDesk();
    store->addCustomers({{.id = "anna", .name = "Anna"}});
    start(ui::openJoinPage(&desk));
    EXPECT_TRUE(shows("This device's own data will be replaced by your shop's.\nA backup of it is saved first."));
    type("6-digit code", "12345a");
    click("Join");
    EXPECT_TRUE(shows("Type the 6 digits shown on the main computer."));
    type("6-digit code", "123 456");
    click("Join");
    EXPECT_TRUE(shows("This device can't join a shop."));
    picture("join");
}

TEST(JoinRequests, needAnOwnersPinOnceForEachTry) {
    LinkedPc main, tablet;
    ui::setStore(main.store.get());
    ui::setShopLink(main.link.get());
    await(main->setPin("Mia", "1234"));
    main->updateSettings([](AppSettings& settings) {
        settings.technicians = {"Mia"};
        settings.staff["Mia"].owner = true;
        settings.staffLock = true;
    });
    {
        struct Shell : ui::Screen {
            ui::View build() override { return ui::Column{}; }
        } shell;
        drive::show(shell);
        ui::watchJoinRequests(&shell);
        const auto joining = tablet.link->join(inviteOf(main), "Tablet", [](const QString&) {});
        ASSERT_TRUE(drive::waitUntil([&] { return drive::shows(shell, "Tablet wants to join"); }));
        drive::click(shell, "Allow");
        drive::type(shell, "Owner PIN", "9999");
        QWidget* pin = drive::findField(shell, "Owner PIN");
        for (int i = 0; i < 4; ++i) QTest::keyClick(pin, Qt::Key_Return);  // one mistake, and none to wait for
        EXPECT_TRUE(drive::waitUntil([&] { return pin->accessibleDescription() == "Wrong PIN"; }));
        drive::type(shell, "Owner PIN", "1234");
        drive::press(shell, Qt::Key_Return);
        EXPECT_TRUE(becomes([&] { return tablet.is(MemberConnection::connected); }));
        ui::Navigator::of(&shell).closeAll();
        drive::settle();
    }
    ui::setShopLink(nullptr);
    ui::setStore(nullptr);
}

TEST(JoinPage, readsTheCodeThatTheMainComputerShows) {
    LinkedPc main, tablet;
    TestCameras cameras;
    ui::setStore(tablet.store.get());
    ui::setShopLink(tablet.link.get());
    {
        struct Desk : ui::Screen {
            ui::View build() override { return ui::Column{}; }
        } desk;
        drive::show(desk);
        const auto page = ui::openJoinPage(&desk);
        drive::settle();
        const auto hold = [&](const QString& code) {
            drive::click(desk, "Scan the code");
            ui::QrWidget shown;
            shown.show(code, 440);
            cameras.show(shown.grab().toImage());
        };
        hold("https://example.com");
        EXPECT_TRUE(drive::waitUntil([&] { return drive::shows(desk, "This is not the code with which a device joins a shop."); }));
        hold(inviteOf(main).toQr());
        ASSERT_TRUE(becomes([&] { return bool(main.link->view().pending); }));
        const JoinRequestPtr request = main.link->view().pending;
        EXPECT_TRUE(drive::waitUntil([&] { return drive::shows(desk, "Show this to the owner: " + request->digits); }));
        drive::press(desk, Qt::Key_Return);
        EXPECT_TRUE(drive::shows(desk, "Waiting for the owner…")) << "one Enter more cancels nothing";
        main.link->answerJoin(request, true);
        EXPECT_TRUE(becomes([&] { return tablet.is(MemberConnection::connected); }));
        drive::settle();
    }
    ui::setShopLink(nullptr);
    ui::setStore(nullptr);
}

}  // namespace
