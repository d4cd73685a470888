#include "settings_fixture.h"

#include "reports/document_outlet.h"
#include "store/folders.h"
#include "store/member_client.h"
#include "ui/counter/till.h"
#include "util/files.h"

namespace {

/// A file manager that does not open.
class NoFileManager : public DocumentOutlet {
public:
    NoFileManager() { replace(this); }
    ~NoFileManager() override { replace(nullptr); }
    QCoro::Task<bool> print(FinishedDocument) override { co_return false; }
    QCoro::Task<bool> share(QString, QUrl) override { co_return false; }
    QCoro::Task<> reveal(QString) override {
        throw std::runtime_error("no file manager");
        co_return;
    }
};

class Member : public MemberClient {
    QString nextTempNumber() override { return "T-1"; }
    bool mainReachable() const override { return true; }
};

class BackupTest : public SettingsTest {
protected:
    BackupTest() {
        QDir(backupsFolder()).removeRecursively();
        setNow(DateTime::local(2026, 3, 9, 10));
        addJob("first");
    }

    void addJob(const QString& problem) {
        const Job job = store->createJob({}, {}, problem);
        await(store->addPhoto(job.id, problem.toUtf8(), "jpg"));
    }
    /// The jobs of a whole shop, in which each has its photo.
    static QStringList jobsOf(const AppStore& shop) {
        QStringList problems;
        for (const Job& job : shop.jobs()) {
            problems << job.problem;
            QFile photo(shop.mediaFile(job.mediaFiles().value(0)));
            EXPECT_TRUE(photo.open(QIODevice::ReadOnly) && photo.readAll() == job.problem.toUtf8())
                << job.problem.toStdString();
        }
        return problems;
    }
    QStringList backups() const { return QDir(backupsFolder()).entryList(QDir::Files, QDir::Name); }
    QString backup(const QString& name) {
        await(store->exportBackup(path(name)));
        return path(name);
    }
    void answer(const QStringList& buttons) {
        for (const QString& button : buttons) {
            ASSERT_TRUE(waitFor(button)) << button.toStdString();
            click(button);
        }
    }

    /// Chooses a file to restore, and agrees.
    void restore(const QString& file, const QStringList& answers) {
        chosen.paths = {file};
        open(data);
        answer(QStringList{"Restore backup", "Restore"} + answers);
    }

    NoFileManager fileManager;
    Chooser chosen;
};

TEST_F(BackupTest, WhatTheNetworkSavedIsNamedAndOfferedOnceThePcIsFree) {
    const QString file = QDir(store->folder()).filePath("tinkerloft-before-joining-2026-03-09_100000.zip");
    await(store->exportBackup(file));
    addJob("second");
    const QString later = QDir(store->folder()).filePath("tinkerloft-before-joining-2026-03-10_100000.zip");
    writeFile(later, "of another main computer's shop");
    Member member;
    store->setMemberClient(&member);
    open(data);
    EXPECT_TRUE(shows(QDir::toNativeSeparators(file)) && shows(QDir::toNativeSeparators(later)));
    EXPECT_FALSE(shows("Restore"));
    for (const int width : {1280, 800}) {
        page->window()->resize(width, 600);
        drive::settle();
        drive::grab(*page->window(), QString("saved_before_joining_%1").arg(width));
    }
    QFile::remove(later);
    store->setMemberClient(nullptr);
    open(data);
    EXPECT_FALSE(shows("Saved before this computer was removed from a shop"));
    ASSERT_TRUE(shows("Saved before this computer joined a shop"));
    click("Restore");
    answer({"Restore"});
    ASSERT_TRUE(drive::waitUntil([&] { return store->jobs().size() == 1; }));
    EXPECT_EQ(jobsOf(*store), QStringList{"first"});
}

TEST_F(BackupTest, OneByHandIsSavedEvenWhenItCannotBeShown) {
    open(data);
    click("Export backup");
    const QString file = QDir(backupsFolder()).filePath("tinkerloft-backup-2026-03-09_1000.zip");
    ASSERT_TRUE(waitFor("Backup saved: " + QDir::toNativeSeparators(file)));
    EXPECT_EQ(settings().lastBackupAt, DateTime::now());
    EXPECT_TRUE(drive::waitUntil([&] { return isEnabled("Export backup"); }));

#ifdef __linux__
    ASSERT_TRUE(QFile::link("/proc/self/mem", store->mediaFile("bad.jpg")));  // it opens, but the first piece fails
    click("Export backup");
    EXPECT_TRUE(waitFor("Backup saved without bad.jpg, which could not be read: " + QDir::toNativeSeparators(file)));
#endif
}

TEST_F(BackupTest, OneGoesToAnotherDiskWhileTheDocumentsCannotBeReached) {
    const QString folder = backupsFolder();
    QDir(folder).removeRecursively();
    writeFile(folder, "");  // no folder can be made there
    const auto freed = qScopeGuard([&] { QFile::remove(folder); });
    open(data);
    click("Export backup");
    EXPECT_TRUE(waitFor("Backup failed: The file could not be read or saved. Check that the folder exists and is not read-only."));
    chosen.paths = {path("stick.zip")};
    click("Export backup");
    EXPECT_TRUE(waitFor("Backup saved: " + QDir::toNativeSeparators(path("stick.zip"))));
}

TEST_F(BackupTest, ADayOldBackupLeavesAWayForwardAgain) {
    const QString yesterday = backup("yesterday.zip");
    change([](AppSettings& settings) { settings.smtpPassword = "hush"; });
    passTime(std::chrono::hours(24));
    addJob("second");
    await(store->flush());

    restore(yesterday, {});
    ASSERT_TRUE(waitFor("This backup is older than your data"));
    click("Cancel");
    EXPECT_EQ(jobsOf(*store), (QStringList{"first", "second"}));

    restore(yesterday, {"Restore the older backup"});
    ASSERT_TRUE(drive::waitUntil([&] { return store->jobs().size() == 1; }));
    const QString kept = backups().value(0);
    ASSERT_TRUE(waitFor("Backup restored. Your data from before is kept in " + kept + "."));
    EXPECT_EQ(jobsOf(*store), QStringList{"first"});
    EXPECT_EQ(settings().smtpPassword, "hush");
    EXPECT_EQ(settings().nextJobNumber, 3) << "number 2 is on paper";

    restore(QDir(backupsFolder()).filePath(kept), {});
    ASSERT_TRUE(drive::waitUntil([&] { return store->jobs().size() == 2; }));
    EXPECT_EQ(jobsOf(*store), (QStringList{"first", "second"}));
}

TEST_F(BackupTest, GiftCardsThatWereNotErasedAreKeptBeforeARestore) {
    const QString before = backup("before.zip");
    store->sellGiftCard("Cash", 50);
    store->clearAll();
    restore(before, {});
    ASSERT_TRUE(drive::waitUntil([&] { return store->giftCards().isEmpty(); }));
    EXPECT_TRUE(waitFor("Your data from before is kept in " + backups().value(0) +
                        ".\n\nThe backup is from 09.03.2026 10:00. Numbers given out since then would be used again: set "
                        "higher next numbers first."));
}

TEST_F(BackupTest, AnotherShopsBackupIsAskedAboutAndComesWhole) {
    const QTemporaryDir elsewhere;
    const auto other = await(AppStore::openIn(elsewhere.path()));
    other->createJob({}, {}, "theirs");
    await(other->addPhoto(other->jobs().at(0).id, "theirs", "jpg"));
    other->updateSettings([](AppSettings& settings) { settings.language = "de"; });
    await(other->exportBackup(path("other.zip")));

    writeFile(path("wrong.zip"), {});
    restore(path("wrong.zip"), {});
    const QString failure = "Restore failed: Not a Tinkerloft backup file";
    ASSERT_TRUE(waitFor(failure));
    restore(path("other.zip"), {});
    ASSERT_TRUE(waitFor("This backup was made on " + other->pcName()));
    click("Restore here");
    ASSERT_TRUE(drive::waitUntil([&] { return settings().language == "de"; }));
    ASSERT_TRUE(waitFor("Set next numbers")) << "the other PC may have given out more since";
    EXPECT_FALSE(shows(failure)) << "that was the file before";
    for (const int width : {1280, 800}) {
        page->window()->resize(width, 600);
        drive::settle();
        drive::grab(*page->window(), QString("restored_elsewhere_%1").arg(width));
    }
    click("Set next numbers");
    EXPECT_TRUE(waitFor("Next job number"));
    EXPECT_EQ(jobsOf(*store), QStringList{"theirs"});
}

TEST_F(BackupTest, ADamagedBackupChangesNothing) {
    const QString good = backup("good.zip");
    QFile file(good);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray bytes = file.readAll();
    const QString noBackup = "Not a Tinkerloft backup file";
    const struct {
        const char* name;
        QByteArray content;
        QString message;
    } damaged[] = {
        {"half.zip", bytes.first(bytes.size() / 2), "The backup file is damaged or incomplete."},
        {"empty.zip", {}, noBackup},
        {"text.json", "{\"customers\"", noBackup},
    };
    for (const auto& [name, content, message] : damaged) {
        writeFile(path(name), content);
        restore(path(name), {});
        EXPECT_TRUE(waitFor("Restore failed: " + message)) << name;
        EXPECT_EQ(jobsOf(*store), QStringList{"first"}) << name;
        ui::snack(page.get(), QString());
    }
}

/// The program is ended at ever later moments of a restore.
TEST_F(BackupTest, ABrokenOffRestoreLeavesOneOfBothShops) {
    const QString before = backup("before.zip");
    const QStringList old{"first"}, now{"first", "second"};
    for (const int wait : {0, 5, 10, 20, 40, 80, 160}) {
        if (store->jobs().size() == 1) addJob("second");
        await(store->flush());
        restore(before, {});
        QTest::qWait(wait);
        leave();
        ui::setStore(nullptr);
        store.reset();
        store = StoreTest::open();
        await(store->takeOver());  // its lock was left behind
        ui::setStore(store.get());
        const QStringList jobs = jobsOf(*store);
        EXPECT_TRUE(jobs == old || jobs == now) << jobs.join(", ").toStdString();
    }
}

TEST_F(BackupTest, ErasingKeepsACopyOrAsksOnceMore) {
    ui::Till::current()->add({.description = "Cable", .qty = 1, .unitPrice = 5});
    open(data);
    answer({"Erase all data", "Erase"});
    ASSERT_TRUE(drive::waitUntil([&] { return store->jobs().isEmpty(); }));
    EXPECT_TRUE(ui::Till::current()->isEmpty()) << "a sale that was begun before";
    EXPECT_TRUE(waitFor("All data erased. Your data from before is kept in " + backups().value(0) + "."));
    await(store->flush());
    EXPECT_TRUE(QDir(store->mediaDir()).isEmpty());

    addJob("third");
    const QString folder = backupsFolder();
    QDir(folder).removeRecursively();
    writeFile(folder, "in the way");
    answer({"Erase all data", "Erase"});
    ASSERT_TRUE(waitFor("The safety copy could not be saved"));
    click("Cancel");
    EXPECT_EQ(jobsOf(*store), QStringList{"third"});
    answer({"Erase all data", "Erase", "Erase anyway"});
    EXPECT_TRUE(waitFor("All data erased"));
    QFile::remove(folder);
}

TEST_F(BackupTest, WhereTheDataIsNotThisPcsNothingIsReplaced) {
    Member member;
    open(data);
    store->setMemberClient(&member);
    for (const char* button : {"Restore backup", "Erase all data"}) {
        click(button);
        EXPECT_TRUE(shows("This can only be done on the shop's main computer.")) << button;
        ui::snack(page.get(), QString());
    }
    store->setMemberClient(nullptr);

    const auto other = StoreTest::open();
    await(other->takeOver());
    await(store->checkLock());
    for (const char* button : {"Restore backup", "Erase all data", "Add sample data"}) {
        click(button);
        EXPECT_TRUE(shows("The data is open on another computer. Nothing can be changed here.")) << button;
        ui::snack(page.get(), QString());
    }
    EXPECT_EQ(jobsOf(*store), QStringList{"first"});
}

TEST_F(BackupTest, SampleDataComesOnceAndGoesWithoutTheRest) {
    open(data);
    click("Add sample data");
    const auto withSamples = store->jobs().size();
    EXPECT_GT(withSamples, 1);
    answer({"Remove sample data", "Remove"});
    EXPECT_EQ(jobsOf(*store), QStringList{"first"});
}

TEST_F(BackupTest, TheAccountantGetsSpreadsheets) {
    const QTemporaryDir disk;
    chosen.paths = {disk.path()};
    open(data);
    click("Export spreadsheets");
    ASSERT_TRUE(drive::waitUntil([&] { return isEnabled("Export spreadsheets"); }));
    const QDir exports(disk.path());
    const QDir made(exports.filePath(exports.entryList(QDir::Dirs | QDir::NoDotAndDotDot).value(0)));
    EXPECT_TRUE(shows("Saved 10 spreadsheet files in " + QDir::toNativeSeparators(made.path())));
    EXPECT_EQ(made.entryList(QDir::Files).size(), 10);
}

TEST_F(BackupTest, TheSecondCopyHasAFolderOfThisComputer) {
    open(data);
    EXPECT_TRUE(shows("No automatic backup yet"));
    choose("Back up automatically", "Every week");
    EXPECT_EQ(settings().autoBackup, AutoBackup::weekly);
    chosen.paths = {"  "};
    click("Choose folder");
    EXPECT_FALSE(shows("Stop copying"));
    chosen.paths = {folder.path()};
    click("Choose folder");
    EXPECT_TRUE(shows(QDir::toNativeSeparators(folder.path())));
    store->noteAutoBackup(DateTime::now());
    drive::settle();
    EXPECT_TRUE(shows("Last automatic backup: 09.03.2026 10:00"));
    store->noteAutoBackup(DateTime::now(), std::make_exception_ptr(FileError("x", "full")));
    drive::settle();
    EXPECT_TRUE(
        shows("The last automatic backup failed: The file could not be read or saved. Check that the folder exists and "
              "is not read-only."));
    click("Stop copying");
    EXPECT_FALSE(shows("Stop copying"));
}

}  // namespace
