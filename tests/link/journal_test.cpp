#include <gmock/gmock.h>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "link/journal.h"
#include "models/job.h"
#include "support/await.h"
#include "util/json_writer.h"

using std::chrono::days;

namespace {

const DateTime kNow = DateTime::utc(2026, 6, 1);

RecordChange change(const char* id, const QByteArray& json, int daysAgo = 0, const char* pcId = "main") {
    return {.key = {"jobs", id}, .json = json, .at = kNow - days(daysAgo), .pcId = pcId};
}

QStringList textsOf(const QList<RecordChange>& entries) {
    QStringList texts;
    for (const RecordChange& entry : entries) texts << QString::fromUtf8(entry.json);
    return texts;
}

TEST(Journal, ForgetsOnlyWhatNobodyNeeds) {
    Journal journal(kNow);
    journal.add({change("1", "a", 90), change("1", "b", 60), change("1", "c", 50, "member"), change("1", "d", 40),
                 change("1", "e", 5), change("2", "z", 90)});
    const qint64 last = journal.lastSeq();
    EXPECT_TRUE(journal.prune(kNow));
    // "d" is old, but whoever was here a week ago has it; "c" tells the member that it arrived, and no more.
    EXPECT_EQ(textsOf(journal.entries()), (QStringList{"", "d", "e", "z"}));
    EXPECT_TRUE(journal.has("member", {"jobs", "1"}, kNow - days(50)));
    EXPECT_FALSE(journal.has("member", {"jobs", "1"}, kNow - days(49)));
    EXPECT_EQ(journal.lastSeq(), last);
    EXPECT_FALSE(journal.prune(kNow));
}

TEST(Journal, KeepsNoPasscodeOfADeviceThatWasHandedOver) {
    const auto job = [](const char* id, JobStatus status, int daysAgo) {
        JsonWriter text;
        toJson(text, Job{.id = id, .status = status, .unlockCode = status == JobStatus::collected ? "" : "1379"});
        return change(id, text.take(), daysAgo);
    };
    using enum JobStatus;
    Journal journal(kNow);
    journal.add({job("over", diagnosing, 2), job("over", collected, 1), job("open", diagnosing, 2), job("open", repairing, 1)});
    EXPECT_TRUE(journal.prune(kNow));
    EXPECT_EQ(journal.entries().size(), 4);
    for (const RecordChange& entry : journal.entries()) EXPECT_EQ(entry.json.contains("1379"), entry.key.id == "open");
    EXPECT_FALSE(journal.prune(kNow));
}

TEST(Journal, NeverGivesANumberTwice) {
    Journal journal(kNow);
    const QList<RecordChange> entries = journal.add({change("1", "a"), change("2", "b")});
    const qint64 known = entries.last().seq;
    // The file lost its end, or all of it; the next run has other changes.
    Journal next(kNow + std::chrono::seconds(5), journal.entries().first(1)), anew(kNow + std::chrono::seconds(5));
    next.add({change("3", "c")});
    anew.add({change("3", "c")});
    EXPECT_TRUE(next.reaches(entries.first().seq));
    EXPECT_EQ(textsOf(next.since(entries.first().seq)), QStringList("c"));
    for (const Journal* other : {&next, &anew}) EXPECT_FALSE(other->reaches(known)) << "a full copy is needed";
    EXPECT_FALSE(journal.reaches(next.lastSeq()));
}

TEST(Journal, OfTwoCopiesKnowsWhereTheyParted) {
    Journal journal(kNow);
    journal.add({change("1", "a"), change("2", "b")});
    const qint64 parted = journal.lastSeq();
    // Each goes on by itself, and they number alike for a moment.
    const DateTime soon = kNow + std::chrono::microseconds(5);
    Journal copy(soon, journal.entries()), stranger(soon);
    for (Journal* each : {&journal, &copy, &stranger}) each->add(QList<RecordChange>(9, change("3", "c")));
    EXPECT_EQ(journal.lastSharedWith(copy.latestRows()), parted);
    EXPECT_EQ(copy.lastSharedWith(journal.latestRows()), parted);
    EXPECT_EQ(journal.lastSharedWith(stranger.latestRows()), 0);
}

TEST(Journal, TellsTheRowsOfACopyThatLacksAnEntry) {
    Journal journal(kNow);
    const qint64 shared = journal.add({change("1", "a")}).last().seq;
    Journal copy(kNow + std::chrono::hours(1), journal.entries());
    const qint64 own = journal.add({change("2", "b")}).last().seq;
    copy.add({change("3", "c")});
    EXPECT_TRUE(Journal::partedBefore(own, copy.latestRows(), kNow));
    EXPECT_FALSE(Journal::partedBefore(shared, copy.latestRows(), kNow));
    EXPECT_FALSE(Journal::partedBefore(own, copy.latestRows(), kNow.dayAfter(31))) << "it may have been dropped since";
}

struct JournalFileTest : testing::Test {
    std::unique_ptr<Journal> open() { return await(JournalFile(path).open(kNow)); }
    QTemporaryDir folder;
    const QString path = folder.filePath("shop_journal.jsonl");
};

TEST_F(JournalFileTest, LeavesOutWhatIsDamaged) {
    JournalFile file(path);
    const auto journal = await(file.open(kNow));
    journal->add({change("1", "{\"a\":5.0}"), change("2", "{\"b\":\"ø\"}")});
    await(file.save(*journal));
    QFile raw(path);
    ASSERT_TRUE(raw.open(QFile::Append));
    raw.write("[]\n{\"col\":\"jobs\",\"base\":\"3\"}\n{\"col\":\"jo");
    raw.close();

    EXPECT_EQ(open()->entries(), journal->entries());
    EXPECT_EQ(open()->entries(), journal->entries()) << "mended";
}

TEST_F(JournalFileTest, WritesLaterWhatCouldNotBeWritten) {
    JournalFile file(path);
    const auto journal = await(file.open(kNow));
    journal->add({change("1", "{}")});
    ASSERT_TRUE(QDir().mkpath(path));  // nobody can write there
    await(file.save(*journal));
    EXPECT_LT(journal->savedSeq(), journal->lastSeq());

    ASSERT_TRUE(QDir().rmdir(path));
    journal->add({change("2", "{}")});
    await(file.save(*journal));
    EXPECT_EQ(open()->entries(), journal->entries());
}

}  // namespace
