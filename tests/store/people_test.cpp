#include "rules/pins.h"
#include "support/store_fixture.h"

using namespace std::chrono_literals;

namespace {

class StorePeople : public StoreTest {
protected:
    StorePeople() {
        setNow(DateTime::local(2026, 3, 2, 9));
        store->updateSettings([](AppSettings& s) {
            s.technicians = {"Ada", "Ben"};
            s.defaultTechnician = "Ben";
            s.staffLock = true;
            s.staff["Ada"].owner = true;
            s.staff["Ben"].permissions = {Permission::counter};
        });
    }
    bool signIn(const QString& name, const QString& pin) { return await(store->signIn(name, pin)); }
    QString lastLine() const { return store->activity().last().text; }
};

}  // namespace

TEST_F(StorePeople, LockNeedsAnOwnerWithAPin) {
    EXPECT_FALSE(store->locked());
    EXPECT_TRUE(store->can(Permission::refunds));
    await(store->setPin("Ben", "2222"));
    await(store->setPin("Ada", "1111"));
    EXPECT_TRUE(store->locked());
    EXPECT_FALSE(store->can(Permission::counter));

    EXPECT_TRUE(signIn("Ben", "2222"));
    EXPECT_TRUE(store->can(Permission::counter));
    EXPECT_FALSE(store->can(Permission::refunds));
    EXPECT_FALSE(store->isOwner());
    store->signOut();
    EXPECT_EQ(lastLine(), "Ben signed out");
    EXPECT_EQ(store->activity().last().user, "Ben");

    EXPECT_TRUE(signIn("Ada", "1111"));
    EXPECT_TRUE(store->can(Permission::refunds));

    await(store->setPin("Ada", ""));
    EXPECT_FALSE(store->locked());
    EXPECT_FALSE(signIn("Ada", ""));
}

TEST_F(StorePeople, WhatSomebodyDoesStandsInTheirName) {
    await(store->setPin("Ada", "1111"));
    ASSERT_TRUE(signIn("Ada", "1111"));
    const Sale sale = store->createSale({{.description = "Cable", .qty = 1, .unitPrice = 10}}, "Card");
    const CreditNote note =
        store->creditSale(sale.id, {.quantities = {{0, 1}}, .reason = "Too short", .settlement = Settlement::refund});
    const CashUp closed = store->closeDay(DateTime::now(), {}, {});
    EXPECT_EQ(QStringList({sale.seller, note.by, closed.by}), QStringList(3, "Ada"));

    // She locks while it is still being stored.
    await(store->setPin("Ben", "2222"));
    const QString job = store->createJob({}, {}, "Broken").id;
    auto signing = store->setSignature(job, "a signature", false);
    store->signOut();
    ASSERT_TRUE(signIn("Ben", "2222"));
    await(std::move(signing));
    EXPECT_EQ(store->job(job)->notes.last().author, "Ada");
    store->addNote(job, "Opened it");
    EXPECT_EQ(store->job(job)->notes.last().author, "Ben");
}

TEST_F(StorePeople, NobodyStandsForWhatIsDoneWithoutThem) {
    const auto lastDoer = [&] { return store->activity().last().user; };
    store->log("Before there were PINs");
    EXPECT_EQ(lastDoer(), "Ben");
    await(store->setPin("Ada", "1111"));
    const QString job = store->createJob({}, {}, "Broken").id;
    EXPECT_EQ(lastDoer(), "");
    EXPECT_EQ(store->job(job)->notes.last().author, "");
    store->updateSettings([](AppSettings& s) { s.staffLock = false; });  // with the recovery code
    store->log("PIN lock turned off");
    EXPECT_EQ(lastDoer(), "");
}

TEST_F(StorePeople, WrongPinsMakeOneWaitLongerAndLonger) {
    await(store->setPin("Ada", "1111"));
    const int waits[] = {0, 0, 2, 4, 8, 16, 32, 64, 128, 256, 300, 300};
    for (const int wait : waits) {
        EXPECT_FALSE(signIn("Ada", "0000"));
        EXPECT_EQ(store->pinWait("Ada"), std::chrono::seconds(wait));
        if (wait > 0) {
            EXPECT_FALSE(signIn("Ada", "1111"));
        }
        passTime(std::chrono::seconds(wait));
    }
    EXPECT_TRUE(signIn("Ada", "1111"));
    EXPECT_FALSE(signIn("Ada", "0000"));
    EXPECT_EQ(store->pinWait("Ada"), 0s);
}

TEST_F(StorePeople, ANewPinIsTriedAtOnce) {
    await(store->setPin("Ada", "1111"));
    ASSERT_TRUE(signIn("Ada", "1111"));
    await(store->setPin("Ben", "2222"));
    for (int tries = 0; tries < 5; ++tries) signIn("Ben", "0000");
    ASSERT_GT(store->pinWait("Ben"), 0s);
    await(store->setPin("Ben", "3333"));
    EXPECT_TRUE(signIn("Ben", "3333"));
}

TEST_F(StorePeople, ManyAttemptsAtOnceDoNotSlipPastTheWait) {
    await(store->setPin("Ada", "1111"));
    std::vector<QCoro::Task<bool>> attempts;
    for (const char* pin : {"0001", "0002", "0003", "1111"}) attempts.push_back(store->signIn("Ada", pin));
    int succeeded = 0;
    for (auto& attempt : attempts) succeeded += await(std::move(attempt));
    EXPECT_LE(succeeded, 1);
    EXPECT_TRUE(succeeded == 1 || store->pinWait("Ada") > 0s);
}

TEST_F(StorePeople, OlderHashesAreReplacedAtTheNextSignIn) {
    // Known values, so that PINs of existing shops keep working.
    EXPECT_EQ(legacyHashPin("c2FsdA==", "1234"), "/YONyqd8q3Ef2U/eyk/NAcQw0iRnMOfsDdnT2qhVoc0=");
    EXPECT_EQ(hashPin("c2FsdA==", "1234"), "p2$X3wakrKHz/IKJc7w59y45tIQFfDbeGJb2JC6E/yf/vI=");
    store->updateSettings([](AppSettings& s) {
        s.staff["Ada"].salt = "c2FsdA==";
        s.staff["Ada"].pinHash = legacyHashPin("c2FsdA==", "1234");
    });
    await(store->flush());
    setClock(nullptr);  // the lock was taken by the real one
    const auto second = open();
    ASSERT_TRUE(second->readOnly());
    EXPECT_TRUE(await(second->signIn("Ada", "1234"))) << "to look at what the first run holds";

    EXPECT_FALSE(signIn("Ada", "1235"));
    EXPECT_TRUE(signIn("Ada", "1234"));
    EXPECT_EQ(store->profileOf("Ada")->pinHash, hashPin("c2FsdA==", "1234"));
}

TEST_F(StorePeople, RecoveryCodeIsReadAsPeopleTypeIt) {
    const QString code = await(store->createRecoveryCode());
    EXPECT_TRUE(QRegularExpression("\\A[A-HJ-NP-Z2-9]{4}(-[A-HJ-NP-Z2-9]{4}){2}\\z").match(code).hasMatch());
    EXPECT_TRUE(await(store->checkRecoveryCode(code.toLower().replace("-", " "))));
    for (const int wait : {0, 0, 30, 60, 90}) {
        EXPECT_FALSE(await(store->checkRecoveryCode("AAAA-AAAA-AAAA")));
        EXPECT_EQ(store->recoveryWait(), std::chrono::seconds(wait));
        passTime(std::chrono::seconds(wait));
    }
}

TEST_F(StorePeople, LogKeepsItsNewestLines) {
    for (int i = 0; i <= 3000; ++i) store->log(QString::number(i));
    EXPECT_EQ(store->activity().size(), 3000);
    EXPECT_EQ(store->activity().at(0).text, "1");
    EXPECT_EQ(lastLine(), "3000");
    EXPECT_EQ(store->activity().last().user, "Ben");
}
