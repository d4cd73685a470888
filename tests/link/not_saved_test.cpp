/*
 * Checks that work which got no further than a save put aside can be merged into a store that went
 * on without it. The fixture takes the state before that work, the tests do the work, and
 * workOnElsewhere holds its result and opens a second store from the earlier state. NotSaved then
 * compares the three states: before, held and present.
 */
#include "link/not_saved.h"

#include "support/sample_records.h"
#include "support/store_fixture.h"

namespace {

/// A shop without a network. Its last save came too late, and somebody worked on with another copy of the folder.
class NotSavedTest : public StoreTest {
protected:
    NotSavedTest() {
        setNow(DateTime::local(2026, 3, 2, 9));
        addAnna(*store);
        store->addPriceItems({{.id = "cable", .name = "Cable", .price = 10, .stock = 9}});
        job = store->createJob("anna", {}, "Wet").id;
        before = store->data();
        passTime(std::chrono::hours(1));
    }
    /// What was done so far is in the save alone.
    void workOnElsewhere() {
        held = store->data();
        passTime(std::chrono::hours(1));
        store = await(AppStore::openIn(elsewhere.path()));
        // The second store begins where the first one stood before the work, so both go on from
        // the same point.
        store->apply(before);
    }
    void bringBack() { NotSaved(before, held, store->data()).bringInto(*store); }
    LineItem cables(int qty) { return store->item("cable")->asLine(qty); }

    QTemporaryDir elsewhere;
    QString job;
    ShopData before, held;
};

}  // namespace

TEST_F(NotSavedTest, comesBackOnceBesideWhatWasDoneSince) {
    const Sale lost = store->createSale({cables(2)}, "Cash", "anna");
    store->creditSale(lost.id, {.quantities = {{0, 1}}, .reason = "Broken", .settlement = Settlement::credit});
    store->addPayment(job, paying(20, "Cash"));
    store->applyStocktake({{"cable", 5}});
    // Only the city is changed on both sides; the later Odense must win, while the bank account
    // comes in from the held save.
    store->updateSettings([](AppSettings& shop) { shop.iban = "DK50", shop.city = "Aarhus"; });
    const double credit = store->customer("anna")->credit;
    workOnElsewhere();
    const Sale later = store->createSale({cables(3)}, "Card", {});
    ASSERT_EQ(later.number, lost.number);
    store->editJob(job, [](Job& edited) { edited.findings = "Corroded"; });
    store->updateSettings([](AppSettings& shop) { shop.city = "Odense"; });

    EXPECT_EQ(NotSaved(before, held, store->data()).names(), (QStringList{store->job(job)->number, "Cable", lost.number}));
    // The second press must change nothing: no second payment, stock movement or credit.
    for (int press = 0; press < 2; ++press) {
        bringBack();
        EXPECT_EQ(store->sales().find(lost.id)->number, lost.number) << "its paper is out for longer";
        EXPECT_NE(store->sales().find(later.id)->number, lost.number);
        EXPECT_EQ(store->job(job)->payments.size(), 1);
        EXPECT_EQ(store->job(job)->findings, "Corroded");
        // The stocktake sets 5 whatever was sold before it, and the sale of 3 in the other copy
        // still counts: 2 are left.
        EXPECT_EQ(store->item("cable")->stock, 5 - 3);
        EXPECT_EQ(store->customer("anna")->credit, credit);
        EXPECT_EQ(store->settings().iban + " " + store->settings().city, "DK50 Odense");
        EXPECT_TRUE(NotSaved(before, held, store->data()).names().isEmpty());
    }
}
