#include "store/media_name.h"
#include "support/store_fixture.h"

TEST(MediaNames, StayInsideTheFolderOnEverySystem) {
    const struct {
        QString name;
        bool safe;
    } cases[] = {
        {"logo_mb1x2.png", true}, {QString(160, 'a'), true}, {QString(161, 'a'), false}, {"", false},         {".hidden", false},
        {"../shop.json", false},  {"a\\b.png", false},       {"a b.png", false},         {"kœur.png", false}, {"con", false},
        {"NUL.jpg", false},       {"name.", false},          {"a.png\n", false},
    };
    for (const auto& c : cases) EXPECT_EQ(isSafeMediaName(c.name), c.safe) << qPrintable(c.name);
}

TEST_F(StoreTest, MediaFilesGetCleanNames) {
    const struct {
        const char *given, *stored;
    } cases[] = {{"JPG", "jpg"}, {".png", "png"}, {"tar.gz", "targz"}, {"", "bin"}, {"abcdefghijk", "bin"}, {"../x", "x"}};
    for (const auto& c : cases) {
        const QString name = await(store->saveMedia("photo", "receipt", c.given));
        EXPECT_TRUE(isSafeMediaName(name)) << qPrintable(name);
        EXPECT_EQ(name.section('.', 1), c.stored);
        EXPECT_TRUE(QFile::exists(store->mediaFile(name)));
    }
    EXPECT_EQ(store->mediaFile("../device.id"), path("media/_invalid_name"));
}

TEST_F(StoreTest, AReplacedLogoGoesOnceItsSuccessorIsSaved) {
    await(store->setLogo("old", "png", 0));
    EXPECT_EQ(store->settings().logoAspect, 1);
    ASSERT_TRUE(await(store->flush()));
    const QString old = store->logo();
    await(store->setLogo("new", "png", 2.5));
    EXPECT_TRUE(QFile::exists(old));  // the data file still names it
    ASSERT_TRUE(await(store->flush()));
    EXPECT_FALSE(QFile::exists(old));
    EXPECT_TRUE(QFile::exists(store->logo()));
}

/// Windows deletes no file that a picture viewer has open, nor one that is marked read-only.
TEST_F(StoreTest, AFileGoesAlsoWhereWindowsFirstRefuses) {
    await(store->setLogo("old", "png", 0));
    QFile viewed(store->logo());
    ASSERT_TRUE(viewed.open(QIODevice::ReadOnly));
    store->removeLogo();
    ASSERT_TRUE(await(store->flush()));
    viewed.close();
    store->createJob({}, {}, "Broken");
    ASSERT_TRUE(await(store->flush()));
    EXPECT_FALSE(viewed.exists());

    await(store->setLogo("marked read-only", "png", 0));
    QFile marked(store->logo());
    ASSERT_TRUE(marked.setPermissions(QFile::ReadOwner));
    store->removeLogo();
    ASSERT_TRUE(await(store->flush()));
    EXPECT_FALSE(marked.exists());
}

TEST_F(StoreTest, AFileGoesWithTheLastRecordThatNamesIt) {
    const QString job = store->createJob({}, {}, "Broken").id, other = store->createJob({}, {}, "Broken").id;
    await(store->addPhoto(job, "photo", "jpg"));
    const QString shared = store->job(job)->photos[0].file;
    store->editJob(other, [&](Job& copy) { copy.photos = {{.file = shared}}; });
    await(store->addPhoto(job, "photo", "jpg"));
    const QString shortLived = store->job(job)->photos[1].file;
    store->removePhoto(job, shortLived);  // before any save knew of it
    store->deleteJob(job);
    ASSERT_TRUE(await(store->flush()));
    EXPECT_TRUE(QFile::exists(store->mediaFile(shared)));
    EXPECT_FALSE(QFile::exists(store->mediaFile(shortLived)));
    store->resetAll();
    ASSERT_TRUE(await(store->flush()));
    EXPECT_FALSE(QFile::exists(store->mediaFile(shared)));
}

TEST_F(StoreTest, RecordsThatWereReadAheadTakeThePlaceOfOthers) {
    const QString job = store->createJob({}, {}, "Broken").id;
    await(store->addPhoto(job, "photo", "jpg"));
    const QString old = store->mediaFile(store->job(job)->photos[0].file);
    const QString photo = await(store->saveMedia("photo", "j", "jpg"));
    ShopData next;
    next.jobs.append({.id = "j", .customerId = "c", .photos = {{.file = photo}}});
    const std::function<void()> use = await(store->readAhead(next));
    use();
    store->apply(next);
    store->changed();
    ASSERT_TRUE(await(store->flush()));
    EXPECT_EQ(store->jobsOfCustomer("c").size(), 1);
    EXPECT_TRUE(store->namesMedia(photo));
    EXPECT_TRUE(QFile::exists(store->mediaFile(photo)));
    EXPECT_FALSE(QFile::exists(old));
}

TEST_F(StoreTest, MediaIsRefusedWhileReadOnly) {
    auto other = open();
    EXPECT_THROW(await(other->saveMedia("photo", "receipt", "jpg")), ShopError);
}
