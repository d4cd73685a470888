#include "support/sample_records.h"
#include "support/ui_fixture.h"
#include "ui/frame/root.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/destinations.h"
#include "ui/shared/ui_prefs.h"

using namespace ui;

namespace {

/// Ben, who may only sell, goes through the whole program.
class Roads : public ScreenTest {
protected:
    Roads() {
        uiPrefs().load(folder.path());
        store->updateSettings([](AppSettings& s) {
            s.setupDone = true;
            s.technicians = {"Ada", "Ben"};
            s.staff["Ada"].owner = true;
            s.staff["Ben"].permissions = {Permission::counter};
            s.recoveryHash = "known";
            s.pricesIncludeTax = true;
        });
        store->upsertItem({.id = "battery", .name = "Battery", .price = 100, .cost = 40, .stock = 9});
        addAnna(*store);
        addAnnasPhone(*store, "Apple", "iPhone 15");
        jobId = addRepair(*store, JobStatus::repairing);
        store->addItemToJob(jobId, "battery");
        for (const char* name : {"Ben", "Ada"}) await(store->setPin(name, "1234"));
        store->updateSettings([](AppSettings& s) { s.staffLock = true; });
        await(store->signIn("Ben", "1234"));
        drive::show(window);
    }
    void go(Destination destination) {
        shellGoTo().set(destination);
        drive::settle();
    }
    void click(const QString& name) { drive::click(window, name); }
    bool shows(const QString& text) { return drive::shows(window, text); }
    /// Sets the price in the dialog of a line, which then closes.
    void price(const QString& amount) {
        drive::type(window, "Unit price incl. " + store->settings().taxLabel() + " (" + store->settings().currency + ")", amount);
        click("Save");
    }
    static QString refusal(Permission permission) { return NotAllowed(permission).message; }

    QString jobId;
    Root window;
};

}  // namespace

TEST_F(Roads, thePagesOfOthersStayClosed) {
    for (const Destination hidden : {Destination::reports, Destination::purchases}) {
        go(hidden);
        EXPECT_EQ(currentDestination(), Destination::today);
    }
    EXPECT_TRUE(shows("No backup yet. Everything is on this computer only."));
    EXPECT_FALSE(shows("Back up now"));
    go(Destination::settings);
    EXPECT_FALSE(shows("Backup and data"));
    go(Destination::priceList);
    EXPECT_TRUE(shows("1 service or part")) << "and not what the stock has cost";
    click("Battery");
    EXPECT_TRUE(shows(refusal(Permission::prices)));
}

TEST_F(Roads, theCounterGivesNothingAway) {
    go(Destination::counter);
    click("Close the day");
    EXPECT_TRUE(shows(refusal(Permission::refunds)));
    click("Battery");
    click("Battery");  // now the line in the basket, which comes first
    price("1");
    EXPECT_TRUE(shows(refusal(Permission::discounts)));
    click("Custom item");
    drive::type(window, "Description", "Old bag");
    price("-50");
    EXPECT_TRUE(shows(refusal(Permission::refunds)));
    EXPECT_FALSE(shows("Old bag"));
    drive::grab(window, "rights_counter");
}

TEST_F(Roads, aJobTellsNoCosts) {
    go(Destination::jobs);
    openJob(&window, jobId, JobTab::repair);
    drive::settle();
    click("Battery");
    EXPECT_TRUE(shows("Part serial number (optional)"));
    EXPECT_FALSE(shows("Unit cost (internal, optional)"));
    price("1");
    EXPECT_TRUE(shows(refusal(Permission::discounts)));
    EXPECT_EQ(store->job(jobId)->lineItems[0].unitPrice, 100);
    EXPECT_EQ(store->job(jobId)->lineItems[0].unitCost, 40) << "what is not shown stays";

    click("Add");
    drive::type(window, "Search", "Case");
    EXPECT_TRUE(shows("No matches."));
    EXPECT_FALSE(shows("New item"));
}
