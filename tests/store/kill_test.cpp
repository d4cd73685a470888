#include <QRandomGenerator>
#include <QTest>
#include <cstdio>

#include "support/child_run.h"
#include "support/made_up_shop.h"
#include "support/store_fixture.h"

// A child process changes the shop as fast as it can save and is killed at any
// moment. Whatever it had reported as saved must be there afterwards.

namespace {

int rounds() { return qEnvironmentVariable("STORE_KILL_ROUNDS", "15").toInt(); }

int lastSaved(const QByteArray& output) {
    const QList<QByteArray> lines = output.split('\n');
    return lines.size() < 2 ? 0 : lines[lines.size() - 2].toInt();  // the last may be cut off
}

}  // namespace

TEST(StoreKill, DISABLED_child) {
    const auto store = await(AppStore::openIn(qEnvironmentVariable(kChildFolder)));
    await(store->takeOver());  // the lock of the child before is still fresh
    if (store->jobs().isEmpty()) store->apply(MadeUpShop({.jobs = 400, .customers = 200, .devices = 200, .sales = 100}).build());
    for (int i = store->settings().nextJobNumber + 1;; ++i) {
        store->updateSettings([i](AppSettings& s) { s.nextJobNumber = i; });
        if (!await(store->flush())) std::abort();
        std::printf("%d\n", i);
        std::fflush(stdout);
    }
}

TEST(StoreKill, WhatWasSavedSurvivesAKillAtAnyMoment) {
    const QTemporaryDir folder;
    int cutOff = 0;
    for (int round = 0; round < rounds() || (!cutOff && round < 100); ++round) {
        const auto child = startChild("StoreKill.DISABLED_child", folder.path());
        ASSERT_TRUE(child->waitForReadyRead());
        QTest::qWait(int(QRandomGenerator::global()->bounded(40)));
        child->kill();
        ASSERT_TRUE(child->waitForFinished());

        const int saved = lastSaved(child->readAllStandardOutput());
        cutOff = int(QDir(folder.path()).entryList({"*.tmp"}).size());  // the next start may clear them away
        const auto store = await(AppStore::openIn(folder.path()));
        ASSERT_EQ(store->lastError(), "") << "round " << round;
        ASSERT_GE(store->settings().nextJobNumber, saved) << "round " << round;
        ASSERT_EQ(store->jobs().size(), 400);
    }
    EXPECT_GT(cutOff, 0);  // else no kill ever met a write, and this test shows nothing
}
