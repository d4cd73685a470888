#include <gmock/gmock.h>

#include "link/shop_network.h"

namespace {

/// The shop of the story: one cable in the price list, ten in stock.
struct StayInStep : testing::Test {
    StayInStep() {
        shop.main->addPriceItems({{.id = "cable", .name = "Cable", .price = 10, .stock = 10}});
        shop.main->upsertCustomer({.id = "anna", .name = "Anna"});
        shop.settle();
    }
    static void sell(Pc& pc, double count) {
        pc->createSale({{.description = "Cable", .qty = count, .unitPrice = 10, .itemId = "cable"}}, "Cash");
    }
    void expectAllAgree() {
        for (const auto& member : shop.members) EXPECT_EQ(shop.difference(*member), "");
    }

    ShopNetwork shop{2};
    MainPc& main = shop.main;
    MemberPc& member = *shop.members[0];
};

TEST_F(StayInStep, StockSoldApartIsCountedOnce) {
    shop.disconnect(member);
    sell(main, 1);
    main.publish();
    main.kill();
    main.start();
    sell(member, 2);
    member.save();
    sell(member, 1);
    shop.settle();

    expectAllAgree();
    EXPECT_EQ(main->item("cable")->stock, 6);
    EXPECT_EQ(main->sales().size(), 3);
}

TEST_F(StayInStep, NotesThatBothAddedStandThereOnce) {
    const QString job = main->createJob("anna", {}, "Broken").id;
    shop.settle();
    shop.disconnect(member);
    main->addNote(job, "Screen ordered");
    member->addNote(job, "Customer called");
    member->addNote(job, "Called back");
    shop.settle();

    expectAllAgree();
    QStringList notes;
    for (const NoteEntry& note : member->job(job)->notes)
        if (!note.system) notes << note.text;
    EXPECT_THAT(notes, testing::UnorderedElementsAre("Screen ordered", "Customer called", "Called back"));
}

}  // namespace
