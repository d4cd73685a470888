#include <gmock/gmock.h>

#include <QTest>

#include "store/backup_archive.h"
#include "store/data_folder.h"
#include "store/folders.h"
#include "support/store_fixture.h"
#include "util/files.h"

using namespace std::chrono_literals;

namespace {

class StoreSaving : public StoreTest {
protected:
    QString dataFile() const { return path("tinkerloft_data.json"); }
    QByteArray content(const QString& file) const {
        QFile f(file);
        return f.open(QIODevice::ReadOnly) ? f.readAll() : QByteArray();
    }
    /// As another PC would that shows no lock; it doesn't matter how soon after our last save.
    void replaceDataFile(const QByteArray& json) { writeFile(dataFile(), json); }
    QStringList copiesAside() const { return QDir(folder.path()).entryList({"*.unreadable-*"}); }
    void rename(const QString& name) {
        store->updateSettings([&](AppSettings& s) { s.businessName = name; });
    }
};

}  // namespace

TEST_F(StoreSaving, KeepsWhatWasChanged) {
    rename("Corner Repairs");
    store->clockIn("Ada");
    restart();
    EXPECT_EQ(store->settings().businessName, "Corner Repairs");
    EXPECT_TRUE(store->openTimeEntry("Ada"));
#ifndef _WIN32
    EXPECT_EQ(QFile::permissions(dataFile()) & (QFile::ReadGroup | QFile::ReadOther), QFile::Permissions());
#endif
    EXPECT_TRUE(QDir(folder.path()).entryList({"*.tmp"}).isEmpty());
}

TEST_F(StoreSaving, GoesOnInAFolderThatWasMarkedReadOnly) {
    rename("before");
    await(store->close());
    for (const QFileInfo& file : QDir(folder.path()).entryInfoList(QDir::Files))
        QFile::setPermissions(file.filePath(), QFile::ReadOwner);
    store = open();
    rename("after");
    EXPECT_TRUE(await(store->flush()));
    EXPECT_TRUE(QFileInfo(path("tinkerloft.numbers")).permission(QFile::WriteOwner)) << "only an administrator can save";
}

TEST_F(StoreSaving, BurstsBecomeOneSave) {
    for (int i = 0; i < 10; ++i) rename(QString::number(i));
    EXPECT_FALSE(QFile::exists(dataFile()));
    QTest::qWait(700);
    EXPECT_TRUE(content(dataFile()).contains("\"businessName\":\"9\""));
    EXPECT_EQ(store->writeId(), store->session() + ":1");

    const auto savedAt = store->savedAt();
    store->saveQuietly([](AppSettings& s) { s.printedOnce = true; });
    EXPECT_TRUE(await(store->flush()));
    EXPECT_EQ(store->savedAt(), savedAt);
    EXPECT_EQ(store->writeId(), store->session() + ":2");
}

TEST_F(StoreSaving, FlushCoversWhatChangedDuringASave) {
    rename("before");
    auto first = store->flush();
    rename("during");
    EXPECT_TRUE(await(store->flush()));
    EXPECT_TRUE(content(dataFile()).contains("during"));
    EXPECT_EQ(store->writeId(), store->session() + ":2");
}

TEST_F(StoreSaving, TheTimeOfABackupIsNoWorkThatCouldGetLost) {
    rename("saved");
    ASSERT_TRUE(await(store->flush()));
    await(store->exportBackup(path("b.zip")));
    store->noteAutoBackup(DateTime::now());
    EXPECT_FALSE(store->hasUnsaved());
    EXPECT_TRUE(await(store->flush()));
    EXPECT_TRUE(content(dataFile()).contains("lastAutoBackupAt"));
}

TEST_F(StoreSaving, StopsWhenAnotherWriterReplacedTheFile) {
    rename("ours");
    ASSERT_TRUE(await(store->flush()));

    replaceDataFile(R"({"writeId":"other:1","settings":{"businessName":"theirs"}})");
    rename("unsaved");
    int told = 0;
    store->onChange(qApp, [&] { ++told; });
    EXPECT_FALSE(await(store->flush()));
    EXPECT_TRUE(store->changedElsewhere());
    EXPECT_EQ(told, 1);
    EXPECT_TRUE(content(dataFile()).contains("theirs"));

    const QString kept = await(store->reload());
    EXPECT_EQ(readBackupData(kept).settings.businessName, "unsaved");
    EXPECT_EQ(store->settings().businessName, "theirs");
    EXPECT_FALSE(store->changedElsewhere());
    await(store->importBackup(kept));
    EXPECT_EQ(store->settings().businessName, "unsaved");
}

// A program that keeps folders of several PCs alike puts the file of one over that of the other.
TEST_F(StoreSaving, KeepsWhatItHadSavedInAFileThatSomebodyReplaced) {
    rename("ours");
    ASSERT_TRUE(await(store->flush()));
    replaceDataFile(R"({"writeId":"other:1","settings":{"businessName":"theirs"}})");
    await(store->checkLock());
    EXPECT_EQ(readBackupData(await(store->reload())).settings.businessName, "ours");

    replaceDataFile(R"({"writeId":"other:2"})");
    await(store->checkLock());
    EXPECT_EQ(await(store->reload()), "") << "nobody worked here since";
}

TEST_F(StoreSaving, NeverReplacesAFileItHasNotRead) {
    replaceDataFile(R"({"settings":{"businessName":"appeared since"}})");
    rename("new shop");
    EXPECT_FALSE(await(store->flush()));
    EXPECT_TRUE(store->changedElsewhere());
    EXPECT_TRUE(content(dataFile()).contains("appeared since"));
}

TEST_F(StoreSaving, SetsAnUnreadableFileAside) {
    await(store->close());
    store.reset();
    const QByteArray broken = R"({"settings":{"businessName":"cut o)";
    writeFile(dataFile(), broken);
    store = open();
    EXPECT_TRUE(store->lastError().startsWith("Data file could not be read and was set aside: "));
    ASSERT_EQ(copiesAside().size(), 1);
    EXPECT_EQ(content(path(copiesAside()[0])), broken);
    EXPECT_EQ(store->unreadableCopy(), path(copiesAside()[0]));
    EXPECT_TRUE(isPlainDataFile(store->unreadableCopy())) << "else it could not be restored";

    rename("started again");
    EXPECT_TRUE(await(store->flush()));
    EXPECT_TRUE(content(dataFile()).contains("started again"));
}

#ifndef _WIN32
// A link to a folder can be replaced but neither read nor copied: like a file that another program has locked.
TEST_F(StoreSaving, WritesNothingWhileAnUnreadableFileHasNoCopy) {
    await(store->close());
    store.reset();
    ASSERT_TRUE(QFile::link(path("media"), dataFile()));
    QFile::remove(path("device.id"));
    ASSERT_TRUE(QFile::link(path("media"), path("device.id")));
    store = open();
    EXPECT_TRUE(QFileInfo(path("device.id")).isSymLink()) << "this PC would no longer know its own backups";
    rename("must not replace it");
    EXPECT_FALSE(await(store->flush()));
    EXPECT_TRUE(store->saveFailed());
    EXPECT_TRUE(store->lastError().startsWith("Could not save: "));
    EXPECT_TRUE(QFileInfo(dataFile()).isSymLink());

    QFile::remove(dataFile());
    writeFile(dataFile(), "locked until now");
    EXPECT_TRUE(await(store->flush()));
    ASSERT_EQ(copiesAside().size(), 1);
    EXPECT_EQ(content(path(copiesAside()[0])), "locked until now");
}
#endif

// What could not be read for a moment at start is loaded, not replaced by the empty shop that was shown instead.
TEST_F(StoreSaving, LoadsAFileThatCanBeReadAgain) {
    rename("real");
    await(store->close());
    store.reset();
    enum { nothing, before, meanwhile };
    for (const auto typed : {nothing, before, meanwhile}) {
        SCOPED_TRACE(typed);
        const QByteArray whole = content(dataFile());
        writeFile(dataFile(), whole.first(100));
        store = open();
        EXPECT_TRUE(store->unreadable());
        writeFile(dataFile(), whole);
        bool hasTyped = false;
        const auto type = [&] {
            rename("typed into the empty shop");
            hasTyped = true;
        };
        if (typed == before) {
            type();
            EXPECT_FALSE(await(store->flush()));
        } else {
            auto loading = store->reload();
            if (typed == meanwhile && store->unreadable()) type();  // on a busy machine it is loaded already
            await(std::move(loading));
        }
        EXPECT_TRUE(QTest::qWaitFor([&] { return store->settings().businessName == "real"; }, 20000));
        EXPECT_FALSE(store->savingStopped());
        const QStringList kept = store->takeKept();
        ASSERT_EQ(kept.size(), hasTyped ? 1 : 0);
        if (hasTyped) EXPECT_EQ(readBackupData(kept[0]).settings.businessName, "typed into the empty shop");
        await(store->close());
        store.reset();
    }
}

TEST_F(StoreSaving, KeepsTheFileOfALaterVersion) {
    rename("saved");
    await(store->close());
    store.reset();
    const QByteArray later = content(dataFile()).replace(R"("jobs":)", R"("loans":[{"to":"Ada"}],"jobs":)");
    writeFile(dataFile(), later);
    store = open();
    EXPECT_EQ(store->settings().businessName, "saved");
    const QString copy = store->takeLaterCopy();
    EXPECT_EQ(content(copy), later);
    rename("changed");
    ASSERT_TRUE(await(store->flush()));
    EXPECT_EQ(store->takeLaterCopy(), "") << "told once";
    restart();
    EXPECT_EQ(store->takeLaterCopy(), "");
}

TEST_F(StoreSaving, OneBadCharacterCostsNothingElse) {
    rename("Corner Repairs");
    await(store->close());
    store.reset();
    writeFile(dataFile(), content(dataFile()).replace("Corner", "Corn\xFFr"));
    store = open();
    EXPECT_EQ(store->lastError(), "");
    EXPECT_EQ(store->settings().businessName, QString("Corn") + QChar::ReplacementCharacter + "r Repairs");
}

TEST_F(StoreSaving, TellsOfAFailureAndTriesAgain) {
    rename("first");
    ASSERT_TRUE(await(store->flush()));
    const QString elsewhere = folder.path() + "-away";
    ASSERT_TRUE(QDir().rename(folder.path(), elsewhere));  // the disk was pulled out
    rename("second");
    EXPECT_FALSE(await(store->flush()));
    EXPECT_TRUE(store->saveFailed());
    ASSERT_TRUE(QDir().rename(elsewhere, folder.path()));
    EXPECT_TRUE(QTest::qWaitFor([&] { return !store->saveFailed(); }, 5000)) << "by itself";
    EXPECT_TRUE(store->lastError().isEmpty());
    EXPECT_TRUE(content(dataFile()).contains("second"));
}

TEST_F(StoreSaving, KeepsWhatCannotBeSavedWhenItCloses) {
    rename("first");
    ASSERT_TRUE(await(store->flush()));
    QFile::remove(dataFile());
    ASSERT_TRUE(QDir().mkpath(dataFile() + "/in the way"));
    rename("second");
    await(store->close());
    const QStringList kept = store->takeKept();
    ASSERT_EQ(kept.size(), 1);
    EXPECT_EQ(readBackupData(kept[0]).settings.businessName, "second");
}

// Such as a virus scanner while Windows shuts down. Only there the open file is in the way.
TEST_F(StoreSaving, TheNextStartGoesOnFromASaveThatAnotherProgramHeldUp) {
    rename("first");
    ASSERT_TRUE(await(store->flush()));
    const QString before = store->writeId();
    const QByteArray old = content(dataFile());
    {
        QFile scanned(dataFile());
        ASSERT_TRUE(scanned.open(QIODevice::ReadOnly));
        rename("last sale");
        await(store->close());
    }
    EXPECT_THAT(store->takeKept(), testing::IsEmpty());
    store = open();
    EXPECT_EQ(store->settings().businessName, "last sale");
    await(store->close());

    // The same as on Windows, wherever this runs.
    const HeldSave held(dataFile(), before);
    ASSERT_TRUE(QFile::rename(dataFile(), held.path()));
    replaceDataFile(old);
    store = open();
    EXPECT_EQ(store->settings().businessName, "last sale");
    ASSERT_TRUE(await(store->flush()));
    EXPECT_TRUE(content(dataFile()).contains("last sale"));
    EXPECT_FALSE(QFile::exists(held.path()));
    await(store->close());

    // Somebody worked with the data meanwhile.
    writeFile(held.path(), old);
    held.keepFormer(dataFile());
    store = open();
    EXPECT_EQ(store->settings().businessName, "last sale");
    EXPECT_FALSE(QFile::exists(held.path()));
    EXPECT_THAT(HeldSave::aside(), testing::SizeIs(1));
}

TEST_F(StoreSaving, ForgetsWhatALoadMustNotKeep) {
    ShopData data;
    Job open{.unlockCode = "1234"}, collected{.status = JobStatus::collected, .unlockCode = "5678"};
    data.jobs.append(open);
    data.jobs.append(collected);
    store->apply(data);
    store->changed();
    restart();
    EXPECT_EQ(store->job(open.id)->unlockCode, "1234");
    EXPECT_EQ(store->job(collected.id)->unlockCode, "");
}

TEST_F(StoreSaving, CanGoWhileItSavesAndWaits) {
    rename("in flight");
    auto flushed = store->flush();
    auto checked = store->checkLock();
    store.reset();
    EXPECT_FALSE(await(std::move(flushed)));
    await(std::move(checked));
    store = open();
    EXPECT_EQ(store->settings().businessName, "in flight");
}
