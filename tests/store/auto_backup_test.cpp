/*
 * Runs a store's automatic backup against a set clock and temporary folders, and checks when one
 * is due, which older files stay beside it and what a second folder receives. The fixture makes
 * one change, run() asks the runner and waits, and the result tells whether a backup was made. The
 * time of the last one lives in the store's settings, so a test that wants another moves the clock
 * and changes something first, unless it ends the day or replaces the data.
 */
#include "store/auto_backup_runner.h"
#include "store/backup_archive.h"
#include "support/store_fixture.h"
#include "util/files.h"

using namespace std::chrono_literals;

namespace {

// The runner gets its folders through functions, so a test may set or clear the second one between
// runs and the next run sees it. It is declared last because its functions read the other members,
// which must be built before it and destroyed after it.
class AutoBackups : public StoreTest {
protected:
    AutoBackups() : runner(*store, [this] { return backups.path(); }, [this] { return copies; }) {
        setNow(DateTime::local(2026, 3, 20, 12));
        change();
    }
    void change() {
        store->updateSettings([](AppSettings& s) { s.businessName += "x"; });
    }
    AutoBackupResult run() { return await(runner.runIfDue()); }
    static QStringList filesIn(const QString& folder) { return QDir(folder).entryList(QDir::Files, QDir::Name); }
    void put(const QString& name, int size = 10) { writeFile(backups.filePath(name), QByteArray(size, 'x')); }

    QTemporaryDir backups;
    QString copies;
    AutoBackupRunner runner;
};

}  // namespace

// Days are counted by the calendar, not by hours. From the 1st at 23:00 to the 8th at 1:00 is 146
// hours, and a weekly backup is due; from the 1st at 1:00 to the 7th at 23:00 is 166 hours, and it
// is not. A last backup that lies 4 minutes ahead of the clock still counts, one 10 minutes ahead
// doesn't.
TEST_F(AutoBackups, AreDueOnceADayOrAWeekWhenSomethingChanged) {
    const auto at = [](int day, int hour, int minute = 0) { return DateTime::local(2026, 3, day, hour, minute); };
    const struct {
        const char* what;
        AutoBackup interval;
        std::optional<DateTime> last;
        DateTime changed, now;
        bool due;
    } cases[] = {
        {"never made", AutoBackup::daily, {}, at(1, 9), at(1, 9), true},
        {"switched off", AutoBackup::off, {}, at(1, 9), at(1, 9), false},
        {"past midnight", AutoBackup::daily, at(1, 23, 59), at(2, 0, 1), at(2, 0, 2), true},
        {"the same day", AutoBackup::daily, at(2, 1), at(2, 22), at(2, 23), false},
        {"nothing changed", AutoBackup::daily, at(1, 12), at(1, 11), at(9, 12), false},
        {"six days", AutoBackup::weekly, at(1, 1), at(7, 22), at(7, 23), false},
        {"seven days", AutoBackup::weekly, at(1, 23), at(8, 0), at(8, 1), true},
        {"clock put back", AutoBackup::daily, at(2, 12, 10), at(2, 11), at(2, 12), true},
        {"clock a little off", AutoBackup::daily, at(2, 12, 4), at(2, 11), at(2, 12), false},
    };
    for (const auto& c : cases) {
        // The update below is itself the change and is dated by the clock, so the clock has to be
        // set first.
        setNow(c.changed);
        store->updateSettings([&](AppSettings& s) {
            s.autoBackup = c.interval;
            s.lastAutoBackupAt = c.last;
        });
        EXPECT_EQ(runner.isDue(c.now), c.due) << c.what;
    }
}

TEST_F(AutoBackups, KeepTheNewestSevenAndWhatHeldMore) {
    // The clock stands at 20 March, so 14 to 20 March fill the seven places and 10 to 13 March go.
    // 1 March stays for its size, and 1 April, dated ahead, takes no place. Today's file holds
    // more than the new backup that gets its name, so it is moved to a kept name made from the
    // clock: 12:00:00 gives 120000.
    for (int day = 10; day < 20; ++day) put(QString("tinkerloft-auto-2026-03-%1.zip").arg(day));
    put("tinkerloft-auto-2026-03-01.zip", 1'000'000);
    put("tinkerloft-auto-2026-03-20.zip", 1'000'000);
    put("tinkerloft-auto-2026-04-01.zip");
    put("tinkerloft-auto-2026-03-05.zip.part");
    put("tinkerloft-backup-2026-01-01_1200.zip");
    EXPECT_EQ(run(), AutoBackupResult::done);
    EXPECT_EQ(filesIn(backups.path()),
              QStringList({"tinkerloft-auto-2026-03-01.zip", "tinkerloft-auto-2026-03-14.zip", "tinkerloft-auto-2026-03-15.zip",
                           "tinkerloft-auto-2026-03-16.zip", "tinkerloft-auto-2026-03-17.zip", "tinkerloft-auto-2026-03-18.zip",
                           "tinkerloft-auto-2026-03-19.zip", "tinkerloft-auto-2026-03-20.zip", "tinkerloft-auto-2026-04-01.zip",
                           "tinkerloft-backup-2026-01-01_1200.zip", "tinkerloft-kept-2026-03-20_120000.zip"}));
    EXPECT_EQ(store->settings().lastAutoBackupAt, DateTime::now());
    EXPECT_EQ(run(), AutoBackupResult::notDue);
}

// The data file breaks, and the owner begins anew: the photos that stay make the new backups as large as the old ones.
TEST_F(AutoBackups, KeepTheLastOneOfEveryShop) {
    const QTemporaryDir stick;
    copies = stick.path();
    // At a million bytes the photo outweighs all the customers, so a file's size can't tell one
    // shop from the other.
    writeFile(store->mediaFile("photo.jpg"), QByteArray(1'000'000, 'x'));
    const auto work = [&](int days) {
        for (int day = 0; day < days; ++day) {
            passTime(24h);
            store->upsertCustomer({.name = "Ada"});
            EXPECT_EQ(run(), AutoBackupResult::done);
        }
    };
    work(9);
    const ShopData before = store->data();
    store->resetAll();
    store->keepMedia({"photo.jpg"});
    store->upsertCustomer({.name = "The first of the new shop"});
    EXPECT_EQ(run(), AutoBackupResult::done) << "on the same day";
    // Nine more days push the old shop's daily files out of the seven, so afterwards its nine
    // customers can be found in a kept file alone.
    work(9);
    for (const QString& folder : {backups.path(), stick.path()}) {
        const QStringList kept = filesIn(folder).filter("tinkerloft-kept-");
        EXPECT_EQ(filesIn(folder).size(), 7 + kept.size());
        ASSERT_FALSE(kept.isEmpty());
        EXPECT_EQ(readBackupData(QDir(folder).filePath(kept.last())).customers.size(), before.customers.size());
    }
}

// The data file breaks, and the owner restores a backup that isn't the last one.
TEST_F(AutoBackups, KeepTheWorkThatARestoreLeftOut) {
    const QTemporaryDir stick;
    copies = stick.path();
    const auto work = [&](const QString& name) {
        passTime(24h);
        store->upsertCustomer({.name = name});
        EXPECT_EQ(run(), AutoBackupResult::done);
    };
    work("Ada");
    const QString older = backups.filePath(filesIn(backups.path()).last());
    work("Grace");
    await(store->importBackup(older));
    store->upsertCustomer({.name = "Edith"});
    EXPECT_EQ(run(), AutoBackupResult::done) << "on the day of the last backup";
    work("Mary");
    for (const QString& folder : {backups.path(), stick.path()}) {
        const QStringList kept = filesIn(folder).filter("tinkerloft-kept-");
        // Grace's backup had the same date as Edith's and had to make way. Mary's follows on
        // Edith's, so nothing more is put aside.
        ASSERT_EQ(kept.size(), 1);
        EXPECT_EQ(readBackupData(QDir(folder).filePath(kept.last())).customers.last().name, "Grace");
    }
}

// A kept backup stays for good: there must be none for each day.
TEST_F(AutoBackups, KnowTheLastOneWhateverHappenedMeanwhile) {
    const QTemporaryDir stick;
    bool wasKnown = false;
    // The runner asks for the second folder before it copies, which lets this function look
    // whether the store has noted the backup by then.
    AutoBackupRunner copying(*store, [this] { return backups.path(); }, [&] {
        wasKnown = store->settings().lastAutoBackupAt == DateTime::now();
        return stick.path();
    });
    EXPECT_EQ(await(copying.runIfDue()), AutoBackupResult::done);
    EXPECT_TRUE(wasKnown) << "the program may end while a slow stick gets its copy";

    passTime(24h);
    change();
    // An export is under way when the automatic backup is asked for, and clock and data move on
    // before either is awaited. Whatever state that backup holds, the next day's run must know it
    // as the last one, or it would put it aside as kept.
    auto byHand = store->exportBackup(path("by hand.zip"), {.record = false});
    auto waiting = runner.runIfDue();
    passTime(1min);
    change();
    await(std::move(byHand));
    EXPECT_EQ(await(std::move(waiting)), AutoBackupResult::done);
    passTime(24h);
    change();
    EXPECT_EQ(run(), AutoBackupResult::done);
    EXPECT_EQ(filesIn(backups.path()).filter("kept"), QStringList());
}

TEST_F(AutoBackups, GoToASecondFolderToo) {
    const QTemporaryDir shared;
    const QString others = "tinkerloft-auto-2020-01-01-device-other.zip";
    writeFile(shared.filePath(others), "x");
    copies = shared.path();
    EXPECT_EQ(run(), AutoBackupResult::done);
    const QStringList files = filesIn(shared.path());
    ASSERT_EQ(files.size(), 2);
    EXPECT_EQ(files[0], others);
    EXPECT_EQ(files[1], "tinkerloft-auto-2026-03-20-device-" + store->pcId().right(8) + ".zip");

    copies.clear();  // the program ends before the evening's backup is copied
    passTime(8h);
    store->createJob({}, {}, "cracked glass");
    EXPECT_EQ(await(runner.endDay()), AutoBackupResult::done);
    copies = shared.path();
    // Nothing is due, yet the run brings the copy up to date: the evening's job is in it
    // afterwards.
    EXPECT_EQ(run(), AutoBackupResult::notDue);
    EXPECT_EQ(readBackupData(shared.filePath(files[1])).jobs.size(), 1);

    // A folder that doesn't exist costs the copy, not the backup. The first run that finds the
    // folder makes up for it, though no new backup is due.
    copies = shared.filePath("unplugged");
    passTime(24h);
    change();
    EXPECT_EQ(run(), AutoBackupResult::doneWithoutCopy);
    EXPECT_EQ(run(), AutoBackupResult::notDue);
    ASSERT_TRUE(QDir().mkpath(copies));
    EXPECT_EQ(run(), AutoBackupResult::notDue);
    EXPECT_EQ(filesIn(copies).size(), 1) << "it is plugged in again";

    // The same folder written another way must be recognised, or a copy would lie beside the
    // backup. The three files are those of 20, 21 and 22 March.
    copies = backups.path() + "/.";
    passTime(24h);
    change();
    EXPECT_EQ(run(), AutoBackupResult::done);
    EXPECT_EQ(filesIn(backups.path()).size(), 3);
}

TEST_F(AutoBackups, HoldTheDaysWorkOnceItIsDone) {
    EXPECT_EQ(run(), AutoBackupResult::done);
    passTime(8h);
    EXPECT_EQ(await(runner.endDay()), AutoBackupResult::notDue) << "nothing changed";
    store->createJob({}, {}, "cracked glass");
    EXPECT_EQ(run(), AutoBackupResult::notDue) << "the shop is at work";
    EXPECT_EQ(await(runner.endDay()), AutoBackupResult::done);
    const QStringList files = filesIn(backups.path());
    ASSERT_EQ(files.size(), 1);
    EXPECT_EQ(readBackupData(backups.filePath(files[0])).jobs.size(), 1);
}

#ifdef Q_OS_LINUX
TEST_F(AutoBackups, GoOnBesideOneThatCannotBeRead) {
    const QString closed = "/proc/sys/vm/compact_memory";  // to the superuser, too
    ASSERT_FALSE(QFile(closed).open(QIODevice::ReadOnly));
    // Yesterday's date makes it the newest backup the runner finds. That it can't be read must not
    // keep the new one from being made.
    ASSERT_TRUE(QFile::link(closed, backups.filePath("tinkerloft-auto-2026-03-19.zip")));
    EXPECT_EQ(run(), AutoBackupResult::done);
    EXPECT_EQ(filesIn(backups.path()).size(), 2);
}
#endif

TEST_F(AutoBackups, TellOfAFailureAndTryAgain) {
    ASSERT_TRUE(QDir().rename(backups.path(), backups.path() + "-away"));
    ASSERT_EQ(run(), AutoBackupResult::failed);
    EXPECT_THROW(std::rethrow_exception(store->autoBackupError()), FileError);
    ASSERT_TRUE(QDir().rename(backups.path() + "-away", backups.path()));
    // No time has passed and nothing has changed: this is due because a failed run isn't noted as
    // a backup.
    EXPECT_EQ(run(), AutoBackupResult::done);
    EXPECT_FALSE(store->autoBackupError());
}

TEST_F(AutoBackups, AreMissedAfterAWeek) {
    EXPECT_FALSE(store->backupDue()) << "there is nothing to lose yet";
    store->upsertCustomer({.name = "Ada"});
    EXPECT_TRUE(store->backupDue());
    EXPECT_EQ(run(), AutoBackupResult::done);
    passTime(days(7));
    EXPECT_FALSE(store->backupDue());
    passTime(days(1));
    EXPECT_TRUE(store->backupDue());
    // Eight days on and thirty back puts the clock 22 days before the last backup.
    passTime(-days(30));
    EXPECT_TRUE(store->backupDue()) << "a backup from the future counts for nothing";
}
