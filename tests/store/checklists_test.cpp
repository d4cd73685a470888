/*
 * Checks how the checklist of a job follows the type of its device, the scans and the answers
 * given by hand. The fixture stores a laptop with one job, whose list comes from checklistFor().
 * Scans add automated results ahead of the manual ones, and results are matched by their keys when
 * a list is replaced. The tests change things through the store and read them back with checks()
 * and check().
 */
#include "models/checklists.h"
#include "rules/repair_templates.h"
#include "support/store_fixture.h"

namespace {

class StoreChecklists : public StoreTest {
protected:
    StoreChecklists() {
        store->upsertDevice(device);
        jobId = store->createJob({}, device.id, "Broken").id;
    }
    const QList<CheckResult>& checks() const { return store->job(jobId)->checks; }
    // Gives nullptr for a key that isn't in the list, which some tests expect. The pointer leads
    // into the store's own list, so it is fetched anew after each change.
    const CheckResult* check(const QString& key) const {
        const auto found = std::ranges::find(checks(), key, &CheckResult::key);
        return found == checks().end() ? nullptr : &*found;
    }
    static CheckResult automated(const QString& key, CheckStatus status) {
        return {.key = key, .status = status, .automated = true};
    }

    // A copy of what is stored: a change here takes effect only with upsertDevice().
    Device device{.type = DeviceType::laptop, .model = "Old"};
    QString jobId;
};

TEST_F(StoreChecklists, EveryTypeHasItsList) {
    EXPECT_EQ(checklistFor(DeviceType::phone).size(), 23);
    EXPECT_EQ(checklistFor(DeviceType::tablet).size(), 19);
    EXPECT_EQ(checklistFor(DeviceType::turntable)[1].key, "m.drive.speed_33_45_within_spec_record");
    for (const DeviceType type : valuesOf<DeviceType>()) {
        // A set drops duplicates, so equal sizes mean that no key occurs twice. Two checks with
        // one key would share their result when a list is replaced.
        QSet<QString> keys;
        for (const CheckResult& check : checklistFor(type)) keys << check.key;
        EXPECT_EQ(keys.size(), checklistFor(type).size()) << nameOf(type).toStdString();
    }
    EXPECT_EQ(repairTemplates().size(), 19);
}

TEST_F(StoreChecklists, AnotherDeviceTypeKeepsTheResultsBothHave) {
    store->applyScan(jobId, {.platform = "Windows", .checks = {automated("a.disk", CheckStatus::pass)}});
    store->editJob(jobId, [](Job& job) {
        for (CheckResult& check : job.checks)
            if (!check.automated) check.status = CheckStatus::warn;
        job.checks << CheckResult{.key = "c.1"};
    });
    device.type = DeviceType::desktop;
    store->upsertDevice(device);
    store->reloadChecklist(jobId);

    // The two more are the scan's a.disk and the added c.1, which belong to no type's list. Of the
    // laptop's own checks, those the desktop also has keep their warning, new ones start untested
    // and the rest go.
    EXPECT_EQ(checks().size(), checklistFor(DeviceType::desktop).size() + 2);
    EXPECT_EQ(checks().first().key, "a.disk");
    EXPECT_EQ(checks().last().key, "c.1");
    EXPECT_EQ(check("m.storage.storage_health_smart")->status, CheckStatus::warn);
    EXPECT_EQ(check("m.power.power_supply")->status, CheckStatus::notTested);
    EXPECT_EQ(check("m.input.keyboard_all_keys"), nullptr);
}

TEST_F(StoreChecklists, FollowTheCorrectedTypeUnlessAnswersWouldBeLost) {
    const auto becomes = [&](DeviceType type) {
        device.type = type;
        store->upsertDevice(device);
        return checks().size();
    };
    EXPECT_EQ(becomes(DeviceType::other), checklistFor(DeviceType::other).size());
    store->editJob(jobId, [](Job& job) { job.checks.last().status = CheckStatus::pass; });
    // One answered check is enough: the phone's list isn't taken over and the old one stays. After
    // the device is collected, even an explicit reload changes nothing.
    EXPECT_EQ(becomes(DeviceType::phone), checklistFor(DeviceType::other).size());
    store->setStatus(jobId, JobStatus::collected);
    store->reloadChecklist(jobId);
    EXPECT_EQ(checks().last().status, CheckStatus::pass) << "what was tested stays as it was";
}

TEST_F(StoreChecklists, AScanReplacesTheLastOne) {
    EXPECT_FALSE(store->latestScore(device.id));
    store->applyScan(jobId, {.platform = "Windows", .checks = {automated("a.disk", CheckStatus::fail)}});
    EXPECT_EQ(store->job(jobId)->status, JobStatus::diagnosing);
    // The one check failed, which gives 0; the one that passes in the next scan gives 100. Before
    // the first scan there is no score at all.
    EXPECT_EQ(store->latestScore(device.id), 0);
    store->applyScan(jobId, {.platform = "Windows", .checks = {automated("a.fan", CheckStatus::pass)}});
    EXPECT_EQ(check("a.disk"), nullptr);
    EXPECT_EQ(store->job(jobId)->notes.last().text, "Live Windows scan: 1 automated check, health 100");
}

TEST_F(StoreChecklists, WhatAScanCantTellStaysAsSomebodyAnsweredIt) {
    const auto scan = [&](const QString& serial, CheckStatus findMy) {
        store->applyScan(jobId, {.platform = "USB iOS",
                                 .profile = {{"serial", serial}},
                                 .checks = {automated("a.find_my", findMy), automated("a.battery", findMy)}});
    };
    const auto answer = [&] {
        store->editJob(jobId, [](Job& job) {
            // The automated results come first and in the scan's order, so this is a.find_my. The
            // mark byHand is what sets the answer apart from a scan's own finding.
            job.checks[0].status = CheckStatus::pass;
            job.checks[0].detail = "seen in Settings";
            job.checks[0].byHand = true;
        });
    };
    const auto isNoted = [&] {
        return std::ranges::any_of(store->job(jobId)->notes,
                                   [](const NoteEntry& note) { return note.text.contains("seen in Settings"); });
    };
    scan("F2LXK81", CheckStatus::warn);
    answer();
    // Twice, since the answer must keep its mark through the first scan to outlast the second.
    for (int times = 0; times < 2; ++times) scan("F2LXK81", CheckStatus::notTested);
    EXPECT_EQ(check("a.find_my")->detail, "seen in Settings");
    EXPECT_EQ(check("a.battery")->status, CheckStatus::notTested) << "what the last scan said may be true no more";
    EXPECT_FALSE(isNoted());

    // Now the scan can tell, so it overrules the answer, whose text moves to a note instead of
    // being lost.
    scan("F2LXK81", CheckStatus::fail);
    EXPECT_EQ(check("a.find_my")->status, CheckStatus::fail);
    EXPECT_TRUE(isNoted());
    answer();
    // The new serial number means another device, so an answer about the former one no longer
    // holds, even where the scan can't tell.
    scan("C39AAAA", CheckStatus::notTested);
    EXPECT_EQ(check("a.find_my")->status, CheckStatus::notTested) << "another phone";
}

TEST_F(StoreChecklists, AProfileFillsInTheDevice) {
    // The second pass must not add the processor and memory to the notes again. The brand is
    // trimmed, and the empty model leaves "Old" in place.
    for (int times = 0; times < 2; ++times)
        store->applyProfileToDevice(device.id,
                                    {{"brand", " Apple "}, {"model", ""}, {"os", "macos"}, {"cpu", "M2"}, {"ram", "16 GB"}});
    const Device& stored = *store->device(device.id);
    EXPECT_EQ(stored.title(), "Apple Old");
    EXPECT_EQ(stored.os, DeviceOs::macos);
    EXPECT_EQ(stored.notes, "M2, 16 GB RAM");
}

}  // namespace
