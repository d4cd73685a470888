/*
 * Checks backups that are asked for and their restore: what an archive holds and leaves out, what
 * is refused, and that a restore which fails leaves data and media as they were. The fixture fills
 * a store with settings, a note and a photo, and expectUntouched() compares with just that state.
 * Most tests go through exportBackup() and importBackup() and wait for each before the next step;
 * where they don't wait, the overlap is the point. Others build archives by hand with writeZip(),
 * or call the steps for unpacking, exchanging and recovering media directly.
 */
#include <zip.h>

#include "store/backup_archive.h"
#include "support/store_fixture.h"
#include "util/files.h"
#include "util/worker.h"

#ifndef _WIN32
#include <sys/resource.h>
#include <csignal>
#endif

namespace {

using Files = QList<std::pair<QByteArray, QByteArray>>;

/// An archive as somebody else may have made it.
void writeZip(const QString& path, const Files& files) {
    // With 0 as its last argument zip_source_buffer() neither copies nor frees the content, and
    // libzip reads it when the archive is closed. The list must therefore live until zip_close()
    // has returned.
    zip_t* zip = zip_open(QFile::encodeName(path), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    for (const auto& [name, content] : files)
        zip_file_add(zip, name, zip_source_buffer(zip, content.data(), size_t(content.size()), 0), ZIP_FL_ENC_UTF_8);
    ASSERT_EQ(zip_close(zip), 0);
}

class StoreBackups : public StoreTest {
protected:
    StoreBackups() {
        store->updateSettings([](AppSettings& s) {
            s.businessName = "Corner Repairs";
            s.smtpHost = "mail.example";
            s.smtpPassword = "hush";
        });
        store->addTodayNote("Without a record the media would stay", DateTime::now());
        addPhoto("first.jpg");
    }

    QByteArray content(const QString& name) const {
        QFile file(path(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    void addPhoto(const QString& name) { writeFile(store->mediaFile(name), "photo " + name.toUtf8()); }
    QStringList media() const { return QDir(store->mediaDir()).entryList(QDir::Files, QDir::Name); }
    /// Everything beside the store's own files must be gone when a restore has ended.
    QStringList folders() const {
        // A clean-up may still be running on a worker when the restore is reported as done.
        // Without the wait it could be taken for a leftover.
        workers()->waitForDone();
        return QDir(folder.path()).entryList(QDir::Dirs | QDir::NoDotAndDotDot);
    }
    // Gives the message of a refusal, or "accepted", so that a file wrongly taken shows up in the
    // comparison. An error of another type isn't caught and fails the test.
    QString refusal(const QString& file) {
        try {
            await(store->importBackup(file));
        } catch (const ShopFormatError& error) {
            return error.message;
        }
        return "accepted";
    }
    void expectUntouched() {
        EXPECT_EQ(store->settings().businessName, "Corner Repairs");
        EXPECT_EQ(media(), QStringList("first.jpg"));
        EXPECT_EQ(folders(), QStringList("media"));
    }
};

// The least that is taken as a shop: a list of customers, which may be empty. The name shows that
// the restore took effect.
const QByteArray kEmptyShop = R"({"customers": [], "settings": {"businessName": "Restored"}})";

}  // namespace

TEST_F(StoreBackups, BringBackDataAndMedia) {
    const Job job = store->createJob({}, {}, "cracked glass");
    store->editJob(job.id, [](Job& j) { j.unlockCode = "1234"; });
    await(store->exportBackup(path("b.zip")));
    EXPECT_TRUE(store->settings().lastBackupAt);
    EXPECT_EQ(factsOfBackup(path("b.zip")).savedAt, store->savedAt());
    EXPECT_EQ(factsOfBackup(path("b.zip")).pcId, store->pcId());
    const ShopData stored = readBackupData(path("b.zip"));
    // Joined, the two are empty only if each of them is.
    EXPECT_EQ(stored.settings.smtpPassword + stored.jobs.at(0).unlockCode, "");

    store->editJob(job.id, [](Job& j) { j.problem = "changed since"; });
    const QString later = store->createJob({}, {}, "added since").number;
    addPhoto("second.jpg");
    QFile::remove(store->mediaFile("first.jpg"));

    await(store->importBackup(path("b.zip")));
    ASSERT_EQ(store->jobs().size(), 1);
    EXPECT_EQ(store->job(job.id)->problem, "cracked glass");
    EXPECT_EQ(media(), QStringList("first.jpg"));
    EXPECT_EQ(content("media/first.jpg"), "photo first.jpg");
    EXPECT_EQ(folders(), QStringList("media"));
    // The archive has no password, so this one was carried over from the store that the restore
    // replaced.
    EXPECT_EQ(store->settings().smtpPassword, "hush") << "the account is the same";
    EXPECT_EQ(store->job(job.id)->unlockCode, "1234");
    EXPECT_NE(store->createJob({}, {}, "next").number, later) << "a customer holds the slip with this number";

    restart();
    EXPECT_EQ(store->job(job.id)->problem, "cracked glass");
}

#ifdef __linux__
TEST_F(StoreBackups, OnesOnAnotherDiskAreKnown) {
    const QTemporaryDir disk("/dev/shm/XXXXXX");
    // The first folder lies on the disk of the data, the second in memory, which counts as another
    // disk. The check at the top of the second pass shows that the first export didn't set the
    // flag.
    for (const QString& folder : {path(""), disk.path()}) {
        EXPECT_FALSE(store->settings().backupElsewhere);
        await(store->exportBackup(QDir(folder).filePath("b.zip")));
    }
    EXPECT_TRUE(store->settings().backupElsewhere);
}
#endif

TEST_F(StoreBackups, SecretsGoOnlyWhereTheyBelong) {
    const QString copy = await(store->safetyCopy());
    EXPECT_EQ(readBackupData(copy).settings.smtpPassword, "hush");
#ifndef _WIN32
    EXPECT_EQ(QFile::permissions(copy) & (QFile::ReadGroup | QFile::ReadOther), QFile::Permissions());
#endif
    // A safety copy doesn't count as a backup, so it must not quiet a reminder that rests on this
    // date.
    EXPECT_FALSE(store->settings().lastBackupAt);

    // The host differs from the one the password was entered for. Carried over, the password would
    // be sent to a foreign server.
    writeZip(path("other.zip"), {{"data.json", R"({"customers": [], "settings": {"smtpHost": "mail.elsewhere"}})"}});
    await(store->importBackup(path("other.zip")));
    EXPECT_EQ(store->settings().smtpPassword, "");
}

TEST_F(StoreBackups, PinsAreNotInThemAndStayWithTheShop) {
    await(store->setPin("Anna", "1234"));
    store->updateSettings([](AppSettings& s) {
        s.technicians << "Anna";
        s.staff["Anna"].owner = s.staffLock = true;
    });
    ASSERT_TRUE(await(store->signIn("Anna", "1234")));
    const QString code = await(store->createRecoveryCode()), token = store->ensureDisplayToken();
    await(store->exportBackup(path("b.zip")));
    const AppSettings given = readBackupData(path("b.zip")).settings;
    const StaffProfile anna = given.staff.value("Anna");
    // All five secrets are missing from the archive, so the checks after the restore can pass only
    // if the store put its own back.
    EXPECT_EQ(anna.pinHash + anna.salt + given.recoveryHash + given.recoverySalt + given.displayToken, "");
    await(store->importBackup(path("b.zip")));
    EXPECT_TRUE(await(store->checkPin("Anna", "1234")));
    EXPECT_TRUE(await(store->checkRecoveryCode(code)));
    EXPECT_EQ(store->ensureDisplayToken(), token);
}

TEST_F(StoreBackups, BrokenOnesAreRefusedAndChangeNothing) {
    const QString notOurs = "Not a Tinkerloft backup file", damaged = "The backup file is damaged or incomplete.";
    await(store->exportBackup(path("good.zip")));
    const QByteArray good = content("good.zip");
    QByteArray flipped = good;
    // Both texts have 11 characters, so nothing moves and just the checksum is wrong. This works
    // because the photo's bytes lie in the archive uncompressed; otherwise the text wouldn't be
    // found and the file would stay good.
    flipped.replace("photo first", "photo thirs");
    QByteArray wrongSize = good;  // the size in the directory of the archive, which follows the last entry
    const qsizetype directory = wrongSize.lastIndexOf("PK\x01\x02");
    // In a directory entry of a zip the unpacked size starts at byte 24, lowest byte first. One
    // more there makes it differ from what the entry really holds.
    wrongSize[directory + 24] = char(wrongSize[directory + 24] + 1);

    // A file that begins as a zip and then fails is called damaged. One that doesn't begin so, or
    // whose JSON is no shop, is called not ours, whatever its ending says.
    const struct {
        const char* name;
        QByteArray file;
        QString message;
    } cases[] = {
        {"cut.zip", good.first(good.size() / 2), damaged}, {"flipped.zip", flipped, damaged}, {"size.zip", wrongSize, damaged},
        {"photo.zip", "\xFF\xD8\xFF a picture", notOurs},  {"empty.zip", "", notOurs},        {"list.JSON", "[]", notOurs},
        {"cut.json", R"({"customers": [)", notOurs},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        writeFile(path(c.name), c.file);
        EXPECT_EQ(refusal(path(c.name)), c.message);
        expectUntouched();
    }

    writeZip(path("no-data.zip"), {{"media/a.jpg", "a"}});
    writeZip(path("no-customers.zip"), {{"data.json", R"({"customers": {}, "jobs": []})"}, {"media/a.jpg", "a"}});
    for (const char* name : {"no-data.zip", "no-customers.zip"}) EXPECT_EQ(refusal(path(name)), notOurs);
    expectUntouched();
}

TEST_F(StoreBackups, NamesCannotLeaveTheMediaFolder) {
    // Entries with a bad name are passed over and the rest is still restored. A backslash counts
    // as a separator, so the last one lands in the media folder as windows.jpg. The entry
    // device.id would otherwise replace the file by which the store knows this PC.
    writeZip(path("names.zip"), {{"data.json", kEmptyShop},
                                 {"media/../evil.jpg", "x"},
                                 {"../evil.jpg", "x"},
                                 {"media/sub/evil.jpg", "x"},
                                 {"media/.evil", "x"},
                                 {"device.id", "x"},
                                 {"media\\windows.jpg", "w"}});
    await(store->importBackup(path("names.zip")));
    EXPECT_EQ(store->settings().businessName, "Restored");
    EXPECT_EQ(media(), QStringList("windows.jpg"));
    EXPECT_FALSE(QFile::exists(path("evil.jpg")));
    EXPECT_NE(content("device.id"), "x");
}

TEST_F(StoreBackups, BombsAreCountedWhileTheyUnpack) {
    writeZip(path("bomb.zip"),
             {{"media/a.jpg", QByteArray(3000, 'a')}, {"media/b.jpg", QByteArray(3000, 'b')}, {"data.json", kEmptyShop}});
    QByteArray liar = content("bomb.zip");
    // Makes each directory entry claim a size of 1 byte. The length of 4 has to be given, as the
    // text holds zeros and would end at the first.
    for (qsizetype at = 0; (at = liar.indexOf("PK\x01\x02", at)) >= 0; ++at)
        liar.replace(at + 24, 4, QByteArray("\x01\0\0\0", 4));
    writeFile(path("liar.zip"), liar);

    const auto refusalWith = [&](const char* name, qint64 plenty) -> QString {
        try {
            unpackBackup(path(name), path("unpacked"), plenty);
        } catch (const UnusableBackup& error) {
            EXPECT_FALSE(QFile::exists(path("unpacked")));
            return error.what();
        }
        return "accepted";
    };
    // The photos unpack to 3000 + 3000 = 6000 bytes, one more than allowed, though either alone
    // would fit. So the sum over all entries has to be kept, and from the bytes that really come
    // out, as the second file lies about them.
    for (const char* name : {"bomb.zip", "liar.zip"}) EXPECT_EQ(refusalWith(name, 5999), "The backup is too large.") << name;
    EXPECT_EQ(refusalWith("bomb.zip", 10'000), "accepted");
}

TEST_F(StoreBackups, WhatIsWrittenIsNeverTooLargeToRead) {
    for (int i = 0; i < 50; ++i) store->createJob({}, {}, "the same again");
    const std::atomic_bool stop = false;
    // Equal jobs and equal bytes shrink to almost nothing, which makes an honest backup look like
    // a bomb. Writer and reader get the same limit, and the writer has to see to it that the
    // reader accepts the result.
    for (const int photos : {0, 100'000}) {
        writeFile(store->mediaFile("large.jpg"), QByteArray(photos, 'x'));
        writeBackup(path("b.zip"), store->data(), {.mediaDir = store->mediaDir(), .stop = stop, .plenty = 1000});
        EXPECT_EQ(unpackBackup(path("b.zip"), path("unpacked"), 1000).jobs.size(), 50);
    }
}

// A small archive can hold millions of empty records, each of which would take a full record's memory.
TEST_F(StoreBackups, MoreRecordsThanContentAreRefused) {
    // 3,000,001 records take about 9 MB as text and far less when zipped. They are tried as jobs
    // and as the notes of one job, since a count of the outer list alone would find a single
    // record in the second file.
    const QByteArray records = QByteArray("{},").repeated(3'000'000) + "{}";
    writeZip(path("records.zip"), {{"data.json", R"({"customers":[],"jobs":[)" + records + "]}"}});
    writeZip(path("notes.zip"), {{"data.json", R"({"customers":[],"jobs":[{"notes":[)" + records + "]}]}"}});
    for (const char* name : {"records.zip", "notes.zip"}) EXPECT_NE(refusal(path(name)), "accepted") << name;
    expectUntouched();
}

TEST_F(StoreBackups, AMemberOfAShopNeitherRestoresNorErases) {
    struct Member : MemberClient {
        QString nextTempNumber() override { return "T-1"; }
        // The main PC can be reached, so the refusal comes from being a member and not from a lost
        // connection.
        bool mainReachable() const override { return true; }
    } member;
    await(store->exportBackup(path("b.zip")));
    store->upsertCustomer({.name = "Ada"});
    store->setMemberClient(&member);
    EXPECT_THROW(await(store->importBackup(path("b.zip"))), ShopError);
    EXPECT_THROW(store->clearAll(), ShopError);
    EXPECT_EQ(store->customers().size(), 1);
}

TEST_F(StoreBackups, ErasingTellsThatAnotherRunHasTheData) {
    store->upsertCustomer({.name = "Ada"});
    const auto other = open();
    await(other->takeOver());
    EXPECT_THROW(store->clearAll(), ShopError) << "it was taken a moment ago";
    EXPECT_THROW(store->removeDemoData(), ShopError);
    // The refusal must come before anything is erased in memory, not when the save fails.
    EXPECT_EQ(store->customers().size(), 1);
}

TEST_F(StoreBackups, ARestoreThatCannotBeSavedIsTakenBack) {
    // Nothing may be left to save, so that the next write of the data file is the one the restore
    // makes.
    ASSERT_TRUE(await(store->flush()));
    writeZip(path("b.zip"), {{"data.json", kEmptyShop}, {"media/new.jpg", "n"}});
    // The store finds a file it didn't write and can't save over it. By then the restore has
    // begun, so the old data and the old photo must both come back.
    writeFile(path("tinkerloft_data.json"), "{}");  // another writer, just now

    EXPECT_THROW(await(store->importBackup(path("b.zip"))), ShopError);
    expectUntouched();
    EXPECT_THROW(await(store->importBackup(path("b.zip"))), ShopError) << "refused from the start";
}

TEST_F(StoreBackups, APlainDataFileLeavesTheMedia) {
    writeFile(path("data.JSON"), kEmptyShop);
    await(store->importBackup(path("data.JSON")));
    EXPECT_EQ(store->settings().businessName, "Restored");
    EXPECT_EQ(media(), QStringList("first.jpg"));
}

// The backup may lack the newest photos, and whoever finds the records again needs them.
TEST_F(StoreBackups, WhereTheDataCannotBeReadNothingIsDeletedForOne) {
    const Job job = store->createJob({}, {}, "cracked glass");
    await(store->addPhoto(job.id, "photo", "jpg"));
    await(store->close());
    store.reset();
    const QByteArray whole = content("tinkerloft_data.json");
    writeZip(path("b.zip"), {{"data.json", kEmptyShop}, {"media/new.jpg", "n"}});

    // The order of the passes matters: the second leaves three files in the media folder, and the
    // first counts on two.
    for (const bool isBack : {true, false}) {
        writeFile(path("tinkerloft_data.json"), whole.first(whole.size() / 2));
        store = open();
        ASSERT_TRUE(store->unreadable());
        if (isBack) {
            writeFile(path("tinkerloft_data.json"), whole);  // something had held it
            // The whole file is back on the disk, so the restore is refused and the store has its
            // job again instead of losing it to the backup.
            EXPECT_THROW(await(store->importBackup(path("b.zip"))), ShopError);
            EXPECT_EQ(store->jobs().size(), 1);
            EXPECT_EQ(media().size(), 2);
        } else {
            await(store->importBackup(path("b.zip")));
            EXPECT_EQ(store->settings().businessName, "Restored");
            // The two old photos and the new one: as long as the records can't be read, nobody can
            // tell which photos they name.
            EXPECT_EQ(media().size(), 3);
            writeFile(path("mended.json"), whole);
            // A plain data file brings no photos, but those it names are still in the folder, so
            // none are lacking.
            EXPECT_FALSE(await(store->importBackup(path("mended.json"))).lacksMedia);
        }
        await(store->close());
        store.reset();
    }
}

TEST_F(StoreBackups, TellWhatTheyCouldNotBringBack) {
    await(store->addPhoto(store->createJob({}, {}, "cracked glass").id, "photo", "jpg"));
    await(store->exportBackup(path("b.zip")));
    EXPECT_FALSE(await(store->importBackup(path("b.zip"))).numbersFrom) << "this PC knows its numbers";
    store->clearAll();
    EXPECT_TRUE(await(store->importBackup(path("b.zip"))).numbersFrom) << "it did, until they were erased";
    store->createJob({}, {}, "since the backup");
    await(store->close());
    store.reset();
    QFile::remove(path("tinkerloft_data.json"));
    store = open();
    EXPECT_FALSE(await(store->importBackup(path("b.zip"))).numbersFrom) << "they are noted beside the data file";
    // The backup holds one job and one was made after it, so the next number is 3 although the
    // data file was gone.
    EXPECT_EQ(store->settings().nextJobNumber, 3);
    // Further down the data file is read from the disk, so it has to be written by now.
    await(store->flush());

    const QTemporaryDir newPc;
    const auto next = await(AppStore::openIn(newPc.path()));
    const Restored whole = await(next->importBackup(path("b.zip")));
    EXPECT_EQ(whole.numbersFrom, factsOfBackup(path("b.zip")).savedAt);
    EXPECT_FALSE(whole.lacksMedia || whole.isOfLaterVersion);

    const QTemporaryDir another;
    const auto other = await(AppStore::openIn(another.path()));
    // A list this program doesn't know marks the file as one of a later version. It is a plain
    // data file, so the photo its job names can't come with it.
    writeFile(path("later.json"), content("tinkerloft_data.json").replace(R"("customers":)", R"("loans":[1],"customers":)"));
    const Restored alone = await(other->importBackup(path("later.json")));
    EXPECT_TRUE(alone.lacksMedia && alone.isOfLaterVersion);
}

TEST_F(StoreBackups, PhotosThatABackupCouldNotReachStay) {
    const QString job = store->createJob({}, {}, "cracked glass").id;
    await(store->addPhoto(job, "picture", "jpg"));
    const QString photo = store->job(job)->photos[0].file;
    // With the folder away the export has the record of the photo but not the photo. The restore
    // must then keep the file that the record names, while first.jpg, which no record names, goes.
    QDir(folder.path()).rename("media", "unplugged");
    await(store->exportBackup(path("b.zip")));
    QDir(folder.path()).rename("unplugged", "media");
    await(store->importBackup(path("b.zip")));
    EXPECT_EQ(media(), QStringList(photo)) << "its records name no other";
}

TEST_F(StoreBackups, ARestoreCopesWithOpenPhotos) {
    await(store->exportBackup(path("b.zip")));
    addPhoto("second.jpg");
    // On some systems a folder with open files can't be moved or deleted, and the restore must
    // still end with the right content. What couldn't be cleared away is left for the next start,
    // after both are closed.
    QFile first(store->mediaFile("first.jpg")), second(store->mediaFile("second.jpg"));
    ASSERT_TRUE(first.open(QIODevice::ReadOnly) && second.open(QIODevice::ReadOnly));
    addPhoto("third.jpg");
    store->updateSettings([](AppSettings& s) { s.businessName = "Later"; });

    await(store->importBackup(path("b.zip")));
    EXPECT_EQ(store->settings().businessName, "Corner Repairs");
    EXPECT_EQ(content("media/first.jpg"), "photo first.jpg");
    EXPECT_FALSE(QFile::exists(store->mediaFile("third.jpg")));
    first.close();
    second.close();
    restart();
    EXPECT_EQ(folders(), QStringList("media"));
}

TEST_F(StoreBackups, MediaMovesFileByFileWhenTheFolderCannot) {
    writeZip(path("b.zip"), {{"data.json", kEmptyShop}, {"media/new.jpg", "n"}});
    unpackBackup(path("b.zip"), path("next"));
    ASSERT_TRUE(QDir().mkpath(path("aside")));
    // A folder can't be renamed onto one that isn't empty, so this file forces the exchange to
    // move the photos one by one.
    writeFile(path("aside/in the way"), "");
    exchangeMedia(path("media"), path("next"), path("aside"));
    EXPECT_EQ(media(), QStringList("new.jpg"));
    EXPECT_EQ(content("aside/first.jpg"), "photo first.jpg");
}

TEST_F(StoreBackups, MediaOfABrokenOffRestoreComesBack) {
    await(store->close());
    store.reset();
    // The state between the two steps of a restore: the old media are put aside, the new ones not
    // yet in place. Opening the store has to bring back the old ones and remove both extra
    // folders.
    ASSERT_TRUE(QDir().rename(path("media"), path("media.replaced-1")));
    ASSERT_TRUE(QDir().mkdir(path("media.restore-1")));
    store = open();
    expectUntouched();
}

// A run that takes over from one that died between the two steps finds no media folder at all.
TEST_F(StoreBackups, MediaStayAsideUntilAllAreBack) {
    ASSERT_TRUE(QDir().rename(path("media"), path("media.replaced-1")));
    // A plain file takes the name of the folder, so the first recovery can't succeed. It must
    // leave the photos where they are for the second.
    writeFile(path("media"), "in the way");
    recoverMedia(path("media"));
    EXPECT_EQ(content("media.replaced-1/first.jpg"), "photo first.jpg");
    QFile::remove(path("media"));
    recoverMedia(path("media"));
    expectUntouched();
}

TEST_F(StoreBackups, TheStoreCanGoMeanwhile) {
    await(store->exportBackup(path("b.zip")));
    const QByteArray good = content("b.zip");
    // Twenty million bytes keep the export busy long enough for the store to go before it ends. It
    // then fails, and the earlier file of the same name stays whole.
    for (int i = 0; i < 20; ++i) writeFile(store->mediaFile(QString("large%1.jpg").arg(i)), QByteArray(1'000'000, 'x'));
    auto backup = store->exportBackup(path("b.zip"));
    auto restore = store->importBackup(path("b.zip"));
    store.reset();
    EXPECT_THROW(await(std::move(backup)), FileError);
    await(std::move(restore));
    EXPECT_EQ(content("b.zip"), good);
}

TEST_F(StoreBackups, MediaDeletedMeanwhileIsStillInTheBackup) {
    ASSERT_TRUE(await(store->flush()));
    await(store->setLogo("logo", "png", 1));
    const QString logo = store->logo();
    auto backup = store->exportBackup(path("b.zip"));
    // The export has started but may not have read the logo yet. The file must outlast both its
    // removal and the save that follows.
    store->removeLogo();
    ASSERT_TRUE(await(store->flush()));
    await(std::move(backup));
    await(store->importBackup(path("b.zip")));
    EXPECT_TRUE(QFile::exists(logo));
}

#ifdef __linux__
TEST_F(StoreBackups, OneBadPhotoIsLeftOutAndNamed) {
    ASSERT_TRUE(QFile::link("/proc/self/mem", store->mediaFile("bad.jpg")));  // it opens, but the first piece fails
    await(store->exportBackup(path("b.zip")));
    EXPECT_EQ(store->missingInBackup(), QStringList("bad.jpg"));
    await(store->importBackup(path("b.zip")));
    EXPECT_EQ(media(), QStringList("first.jpg"));
}
#endif

#ifndef _WIN32
TEST_F(StoreBackups, AFullDiskLeavesTheGoodBackup) {
    await(store->exportBackup(path("b.zip")));
    const QByteArray good = content("b.zip");
    writeFile(store->mediaFile("large.jpg"), QByteArray(3'000'000, 'x'));

    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // The limit on file size plays the full disk. It holds for the whole process, so it is lifted
    // right after the call, and the signal is ignored because it would otherwise end the program
    // instead of letting the write fail. The photo reaches the limit only because it is stored
    // uncompressed.
    const rlimit full{1'000'000, before.rlim_max};
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_THROW(await(store->exportBackup(path("b.zip"))), FileError);
    setrlimit(RLIMIT_FSIZE, &before);

    EXPECT_EQ(content("b.zip"), good);
    EXPECT_FALSE(QFile::exists(path("b.zip.part")));

    // The end of a small photo leaves the program last.
    writeZip(path("small.zip"), {{"data.json", kEmptyShop}, {"media/a.jpg", QByteArray(10'000, 'x')}});
    // The photo is twice the limit but small enough to wait in a buffer, so the error may not show
    // before the file is flushed or closed.
    const rlimit fuller{5'000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &fuller);
    EXPECT_THROW(unpackBackup(path("small.zip"), path("unpacked")), FileError);
    setrlimit(RLIMIT_FSIZE, &before);
}
#endif
