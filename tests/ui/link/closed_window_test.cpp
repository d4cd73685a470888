#include "support/linked_pc.h"
#include "support/own_ports.h"
#include "support/ui_fixture.h"
#include "ui/frame/root.h"

namespace {

/// The main computer's window closes; the program goes on for the other PCs.
TEST(ClosedWindow, opensWithThePinLockForWhoeverComesNext) {
    LinkedPc pc, member;
    pc->updateSettings([](AppSettings& s) {
        s.setupDone = true;
        s.technicians = {"Ada"};
        s.staff["Ada"].owner = true;
        s.recoveryHash = "known";
    });
    pair(pc, member);
    ASSERT_EQ(pc.link->closeRequested(), CloseAnswer::hide);
    ui::setStore(pc.store.get());
    ui::setShopLink(pc.link.get());
    {
        ui::Root root;
        QWidget& window = root;  // whose close() is that of its title bar
        drive::show(window);
        window.close();
        drive::settle();
        EXPECT_FALSE(window.isVisible());
        drive::show(window);
        EXPECT_TRUE(drive::shows(window, "Today")) << "a shop without the lock asks nobody";

        await(pc->setPin("Ada", "1111"));
        pc->turnLockOn("Ada");
        drive::click(window, "Customers");
        drive::click(window, "New customer");
        drive::type(window, "Full name", "Ben Holm");
        window.close();
        drive::settle();
        EXPECT_TRUE(window.isVisible()) << "what was typed is asked about first";
        drive::click(window, "Discard");
        EXPECT_FALSE(window.isVisible());
        EXPECT_EQ(pc->signedIn(), "");
        drive::show(window);
        EXPECT_TRUE(drive::shows(window, "Who is working?"));
    }
    drive::settle();
    ui::setShopLink(nullptr);
    ui::setStore(nullptr);
}

}  // namespace
