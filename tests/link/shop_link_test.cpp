#include <gmock/gmock.h>

#include "linked_pc.h"

using namespace testing;

namespace {

Job checkIn(LinkedPc& pc, const QString& name, const QString& problem) {
    const Customer customer{.id = newId(), .name = name, .email = "customer@example.com"};
    pc->upsertCustomer(customer);
    return pc->createJob(customer.id, {}, problem);
}

bool agree(LinkedPc& a, LinkedPc& b) {
    return becomes([&] { return a.records() == b.records(); });
}

TEST(ShopLinkTest, PcsPairWorkPartAndMeetAgain) {
    LinkedPc main, member;
    const Job old = checkIn(main, "Anna", "Screen");
    checkIn(member, "Somebody of an older shop", "Battery");

    const auto [here, there] = pair(main, member);
    EXPECT_EQ(here, there);
    EXPECT_THAT(here, SizeIs(4));
    EXPECT_TRUE(agree(main, member));
    EXPECT_EQ(member->jobs().size(), 1);
    EXPECT_THAT(QDir(member.folder.path()).entryList({"tinkerloft-before-joining-*.zip"}), SizeIs(1));
    EXPECT_EQ(main.link->view().devices, 1);
    EXPECT_EQ(main.desktop.tray, "Main computer · 1 device connected");

    // Connected, each hears of the other's work, and numbers become real.
    const Job job = checkIn(member, "Ben", "Camera");
    EXPECT_TRUE(AppStore::isTempNumber(job.number));
    EXPECT_TRUE(becomes([&] { return !AppStore::isTempNumber(member->job(job.id)->number); }));
    main->addNote(old.id, "From the main computer");
    EXPECT_TRUE(agree(main, member));

    // Apart, both go on.
    main.stop();
    EXPECT_TRUE(becomes([&] { return !member->canUseMain(); }));
    member->addNote(old.id, "From the counter");
    const Job offline = checkIn(member, "Cara", "Speaker");
    EXPECT_TRUE(becomes([&] { return member.link->view().waiting > 0; }));
    member.stop();
    main.start();
    main->addNote(old.id, "While the counter was off");
    member.start();
    EXPECT_TRUE(becomes([&] { return member.is(MemberConnection::connected); }));
    EXPECT_TRUE(becomes([&] { return main->job(offline.id) && !AppStore::isTempNumber(member->job(offline.id)->number); }));
    EXPECT_TRUE(agree(main, member));
    EXPECT_TRUE(becomes([&] { return member.link->view().waiting == 0; }));
    QStringList notes;
    for (const NoteEntry& note : main->job(old.id)->notes) notes << note.text;
    EXPECT_THAT(notes, UnorderedElementsAre("Job created", "From the main computer", "From the counter", "While the counter was off"));
}

}  // namespace
