#ifndef _WIN32
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#endif

#include <QProcess>
#include <cstring>
#include <thread>

#include "store/backup_archive.h"
#include "support/store_fixture.h"
#include "util/files.h"

using namespace std::chrono_literals;

namespace {

class StoreLock : public StoreTest {
protected:
    /// As a run of this computer with that process would have left it.
    void lockBy(const QByteArray& process, const QByteArray& started) {
        QByteArray lock = m_ours;
        lock.replace(store->session().toUtf8(), "other");
        lock.replace('"' + ours("process") + '"', '"' + process + '"');
        lock.replace('"' + ours("started") + '"', '"' + started + '"');
        writeFile(lockFile(), lock);
        await(store->checkLock());
    }
    /// What this run's own lock says.
    QByteArray ours(const char* key) const {
        const qsizetype at = m_ours.indexOf(key) + qsizetype(std::strlen(key)) + 3;
        return m_ours.mid(at, m_ours.indexOf('"', at) - at);
    }

    QString lockFile() const { return path("tinkerloft.lock"); }
    QByteArray lock() const {
        QFile f(lockFile());
        return f.open(QIODevice::ReadOnly) ? f.readAll() : QByteArray();
    }
    void lockFor(const QString& session, const QString& at) {
        writeFile(lockFile(), QString(R"({"session":"%1","device":"Bench PC","since":"","at":"%2"})").arg(session, at).toUtf8());
    }

private:
    const QByteArray m_ours = lock();
};

}  // namespace

TEST_F(StoreLock, FollowsTheOtherRunByTheAgeOfItsLock) {
    setNow(DateTime::utc(2026, 10, 25, 1, 0, 30));
    const struct {
        const char* at;
        bool live;
    } cases[] = {
        {"2026-10-25T00:57:40.000Z", true},   // 170 s ago
        {"2026-10-25T00:57:20.000Z", false},  // 190 s ago
        {"2026-10-25T01:02:10.000Z", true},   // its clock is ahead
        {"2026-10-25T03:00:00+02:00", true},  // written in another time zone
        {"yesterday", false},
    };
    for (const auto& c : cases) {
        lockFor("other", c.at);
        EXPECT_EQ(open()->readOnly(), c.live) << c.at;
        EXPECT_EQ(lock().contains("other"), c.live) << c.at;
    }
}

// After sleep, or when a clock is set, the other run's lock looks old although that run is there.
TEST_F(StoreLock, ARunThatWasSeenLivesForAsLongAsItRefreshesItsLock) {
    setNow(DateTime::utc(2026, 10, 25, 12));
    lockFor("other", "2026-10-25T12:00:00.000Z");
    const auto watching = open();
    passTime(3h);
    for (const char* at : {"2026-10-25T12:00:00.000Z", "2026-10-25T12:00:00.000Z", "2026-10-25T12:01:00.000Z"}) {
        lockFor("other", at);
        await(watching->checkLock());
        EXPECT_TRUE(watching->readOnly()) << at;
    }
    for (int minute = 0; minute < 3; ++minute) await(watching->checkLock());
    EXPECT_FALSE(watching->readOnly());
}

TEST_F(StoreLock, AKilledRunOfThisComputerHoldsNobodyUp) {
    QProcess other;
    other.start(QCoreApplication::applicationFilePath(), {"--gtest_list_tests"});
    ASSERT_TRUE(other.waitForStarted());
    const QByteArray ended = QByteArray::number(other.processId());
    ASSERT_TRUE(other.waitForFinished());

    const struct {
        QByteArray process, started;
        bool live;
    } cases[] = {
        {ours("process"), ours("started"), true},
        {ours("process"), "", true},    // written by an older version
        {ours("process"), "1", false},  // another program has its number now
        {ended, "", false},
    };
    for (const auto& c : cases) {
        lockBy(c.process, c.started);
        EXPECT_EQ(store->readOnly(), c.live) << lock().constData();
    }
}

#ifndef _WIN32
TEST_F(StoreLock, AKilledRunHoldsNobodyUpUntilItsParentTakesNotice) {
    const pid_t other = fork();
    if (!other) _exit(0);
    siginfo_t info;
    ASSERT_EQ(waitid(P_PID, id_t(other), &info, WEXITED | WNOWAIT), 0);
    lockBy(QByteArray::number(other), "");
    EXPECT_FALSE(store->readOnly());
    waitpid(other, nullptr, 0);
}

TEST_F(StoreLock, AKilledRunHoldsNobodyUpWhereAFullDiskTakesNoNewLock) {
    setNow(DateTime::utc(2026, 10, 25, 12));
    lockFor("other", "2026-10-25T09:00:00.000Z");
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full{50, before.rlim_max};
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    const auto next = open();
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_FALSE(next->readOnly());
}
#endif

TEST_F(StoreLock, SavesNothingWhileReadOnlyAndGoesOnFromWhatTheOtherSaved) {
    auto other = open();
    EXPECT_TRUE(other->readOnly());
    EXPECT_EQ(other->lockHolder()->pc, store->pcName());
    EXPECT_THROW(other->updateSettings([](AppSettings& s) { s.businessName = "dropped"; }), ShopError);
    EXPECT_EQ(other->settings().businessName, "") << "nobody goes on with what is lost later";
    EXPECT_THROW(await(other->createRecoveryCode()), ShopError) << "nobody writes down a code that is lost later";

    store->updateSettings([](AppSettings& s) { s.businessName = "kept"; });
    await(store->close());
    EXPECT_FALSE(QFile::exists(lockFile()));
    await(other->checkLock());
    EXPECT_FALSE(other->readOnly());
    EXPECT_EQ(other->settings().businessName, "kept");
    EXPECT_TRUE(await(other->flush()));
}

TEST_F(StoreLock, TakingOverTurnsTheOtherReadOnly) {
    auto other = open();
    await(other->takeOver());
    EXPECT_FALSE(other->readOnly());
    await(store->checkLock());
    EXPECT_TRUE(store->readOnly());
    await(store->close());
    EXPECT_TRUE(lock().contains(other->session().toUtf8()));
}

TEST_F(StoreLock, StaysReadOnlyWhenTheDataCannotBeRead) {
    store->updateSettings([](AppSettings& s) { s.businessName = "real"; });
    ASSERT_TRUE(await(store->flush()));
    auto other = open();
    writeFile(path("tinkerloft_data.json"), "half a fi");
    await(other->takeOver());
    EXPECT_TRUE(other->readOnly());
    EXPECT_FALSE(other->lastError().isEmpty());
}

TEST_F(StoreLock, KeepsItsOwnSinceAndMendsABrokenLock) {
    const QByteArray taken = lock();
    passTime(60s);
    await(store->checkLock());
    const auto since = [](const QByteArray& json) { return json.mid(json.indexOf("since"), 35); };
    EXPECT_NE(lock(), taken);
    EXPECT_EQ(since(lock()), since(taken));

    for (const char* broken : {"{", "", "[]"}) {
        writeFile(lockFile(), broken);
        // By the clock that the store reads: with another date for one program alone the disk goes by the computer's.
        QFile file(lockFile());
        ASSERT_TRUE(file.open(QFile::ReadWrite) && file.setFileTime(QDateTime::currentDateTime(), QFile::FileModificationTime));
        file.close();
        EXPECT_TRUE(open()->readOnly()) << "whose it is nobody knows";
        await(store->checkLock());
        EXPECT_TRUE(lock().contains(store->session().toUtf8()));
    }
    writeFile(lockFile(), "{");
    passTime(200s);
    EXPECT_FALSE(open()->readOnly()) << "nobody refreshes it";
}

TEST_F(StoreLock, WhoeverLostTheDataSavesAndNumbersNothingMore) {
    const QString unsaved = store->createJob({}, {}, "not saved yet").number;
    const auto other = open();
    await(other->takeOver());
    EXPECT_NE(other->createJob({}, {}, "made by the other").number, unsaved) << "it is on paper already";
    ASSERT_TRUE(await(other->flush()));

    EXPECT_THROW(store->createJob({}, {}, "refused"), ShopError);
    EXPECT_TRUE(store->readOnly()) << "long before the next look at the lock";
    EXPECT_EQ(store->jobs().size(), 1);
    EXPECT_FALSE(await(store->flush()));

    await(other->close());
    await(store->checkLock());
    EXPECT_FALSE(store->readOnly());
    EXPECT_EQ(store->jobs().at(0).problem, "made by the other");
    const QStringList kept = store->takeKept();
    ASSERT_EQ(kept.size(), 1);
    EXPECT_EQ(readBackupData(kept[0]).jobs.at(0).number, unsaved);
}

// A run that gave out a number and crashed, or found the disk full, never saved it.
TEST_F(StoreLock, ANumberOnPaperStaysUsedAfterRunsThatChangeNothing) {
    const auto crashAfterIssuing = [&] {
        const QString number = store->createJob({}, {}, "never saved").number;
        store.reset();
        QFile::remove(lockFile());
        return number;
    };
    QStringList numbers{crashAfterIssuing()};  // while there is no data file yet
    for (int run = 0; run < 2; ++run) {
        store = open();
        restart();
        restart();
        numbers << store->createJob({}, {}, "saved").number;
        ASSERT_TRUE(await(store->flush()));
        numbers << crashAfterIssuing();
    }
    EXPECT_EQ(numbers.removeDuplicates(), 0) << qPrintable(numbers.join(' '));

    // Also for whoever copies only the data file.
    store = open();
    await(store->close());
    EXPECT_EQ(loadDataFile(path("tinkerloft_data.json")).data->settings.nextJobNumber, 6);
}

// Another run takes the data while this one reads them, gives out nothing and ends.
TEST_F(StoreLock, WhoeverLostTheDataWhileReadingThemGivesOutNoNumberAgain) {
    store->upsertCustomer({.name = "Ada"});
    ASSERT_TRUE(await(store->flush()));
    const QString unsaved = store->createJob({}, {}, "not saved yet").number;
    const FolderLock rival(folder.path(), "rival", "Rival");
    rival.take();
    await(store->checkLock());
    ASSERT_TRUE(store->readOnly());

    auto takingOver = store->takeOver();
    while (!lock().contains(store->session().toUtf8())) std::this_thread::sleep_for(1ms);
    rival.take();
    await(std::move(takingOver));
    EXPECT_TRUE(store->readOnly());
    rival.release();
    await(store->checkLock());
    EXPECT_NE(store->createJob({}, {}, "next").number, unsaved);
}

TEST_F(StoreLock, ASaveFindsOutThatAnotherRunTookTheData) {
    const auto other = open();
    await(other->takeOver());
    other->updateSettings([](AppSettings& s) { s.businessName = "theirs"; });
    ASSERT_TRUE(await(other->flush()));
    store->updateSettings([](AppSettings& s) { s.businessName = "ours"; });
    EXPECT_FALSE(await(store->flush()));
    EXPECT_TRUE(store->readOnly());
    EXPECT_FALSE(store->changedElsewhere());
    restart();
    EXPECT_EQ(store->settings().businessName, "theirs");
}
