#include <QDir>

#include "store/folders.h"
#include "store/held_save.h"
#include "support/ui_fixture.h"
#include "ui/frame/root.h"
#include "ui/shared/ui_prefs.h"
#include "util/files.h"

using namespace ui;

namespace {

class FormPage : public Screen {
public:
    explicit FormPage(int) {}
    View build() override { return PageFrame{tr("A form"), Field{.value = &m_text, .label = tr("Note"), .autofocus = true}}; }
    TextValue m_text;
};

class DataBannerTest : public ScreenTest {
protected:
    DataBannerTest() {
        uiPrefs().load(folder.path());
        store->updateSettings([](AppSettings& s) { s.setupDone = true; });
        await(store->flush());
        drive::show(window, {1280, 800});
    }
    bool waitFor(const char* text) {
        return drive::waitUntil([&] { return drive::shows(window, text); });
    }
    Root window;
};

const char* const kNotSaved =
    "Your changes could not be saved. Check that the disk is not full and the data folder is still there.";

}  // namespace

TEST_F(DataBannerTest, standsAboveEveryPageAndDialogAndIsReachedByKeyboard) {
    auto page = pushPage<FormPage>(&window, 0);
    auto dialog = inform(&window, {"A dialog", "Over the page"});
    drive::settle();
    const auto other = open();
    await(other->takeOver());
    await(store->checkLock());
    EXPECT_TRUE(waitFor("Work here instead"));
    drive::grab(window, "banner_dialog_1280");
    window.resize(800, 600);
    drive::grab(window, "banner_dialog_800");

    drive::tabTo(window, "Work here instead");
    drive::press(window, Qt::Key_Tab);
    EXPECT_FALSE(drive::find(window, "Jobs")->hasFocus()) << "what lies below the dialog is out of reach";
    drive::click(window, "Close");
    drive::settle();
    drive::grab(window, "banner_page_800");
    EXPECT_TRUE(drive::shows(window, "A form"));

    drive::click(window, "Work here instead");
    EXPECT_TRUE(drive::waitUntil([&] { return !store->readOnly(); }));
    drive::settle();
    EXPECT_FALSE(drive::shows(window, "Work here instead"));
    EXPECT_TRUE(drive::shows(window, "A form")) << "what was typed stays";
    Navigator::of(&window).closeAll();
}

TEST_F(DataBannerTest, tellsOfAFailedSaveUntilOneWorks) {
    const QString away = folder.path() + "-away";
    ASSERT_TRUE(QDir().rename(folder.path(), away));
    store->updateSettings([](AppSettings& s) { s.businessName = "Unsaved"; });
    await(store->flush());
    EXPECT_TRUE(waitFor(kNotSaved));
    drive::grab(window, "banner_not_saved");
    ASSERT_TRUE(QDir().rename(away, folder.path()));
    drive::click(window, "Try again");
    EXPECT_TRUE(drive::waitUntil([&] { return !drive::shows(window, kNotSaved); }));
}

TEST_F(DataBannerTest, namesTheCopyOfWhatCouldNotBeSaved) {
    const auto other = open();
    await(other->takeOver());
    store->updateSettings([](AppSettings& s) { s.businessName = "Lost the race"; });
    await(store->checkLock());
    await(other->close());
    await(store->checkLock());
    const QStringList kept = QDir(backupsFolder()).entryList({"tinkerloft-not-saved-*"});
    ASSERT_FALSE(kept.isEmpty());
    const QString told = "What was not saved here is kept in " + kept.last() + ".";
    EXPECT_TRUE(waitFor(qPrintable(told)));
    store->saveQuietly();
    drive::settle();
    EXPECT_TRUE(drive::shows(window, told)) << "until it was read";
    // The program may have ended before anybody read it.
    const auto nextStart = [] {
        auto next = std::make_unique<Root>();
        drive::show(*next, {1280, 800});
        return next;
    };
    EXPECT_TRUE(drive::waitUntil([&, next = nextStart()] { return drive::shows(*next, told); }));
    drive::click(window, "Close");
    drive::settle();
    EXPECT_FALSE(drive::shows(window, told));
    const auto later = nextStart();
    QTest::qWait(200);
    EXPECT_FALSE(drive::shows(*later, told));
}

// The next start was one of an earlier version, and somebody worked there.
TEST_F(DataBannerTest, bringsBackWhatAHeldSaveHadWhenTheDataChangedSince) {
    const Customer anna{.name = "Anna Berg"};
    store->upsertCustomer(anna);
    store->addPriceItems({{.id = "cable", .name = "Cable", .price = 10, .stock = 5}});
    await(store->flush());
    const QString id = store->writeId();
    const HeldSave held(store->dataPath(), id);
    QByteArray changed = readFile(store->dataPath()).replace(id.toUtf8(), "another");  // by somebody else
    held.keepFormer(store->dataPath());
    const Job lost = store->createJob(anna.id, {}, "Cracked");
    const Sale sale = store->createSale({store->item("cable")->asLine(2)}, "Cash", anna.id);
    await(store->flush());
    QFile::copy(store->dataPath(), held.path());

    writeFile(store->dataPath(), changed);
    await(store->reload());
    const QList<HeldSave> kept = HeldSave::aside();
    ASSERT_EQ(kept.size(), 1);
    ASSERT_EQ(store->item("cable")->stock, 5);
    const Sale later = store->createSale({store->item("cable")->asLine(1)}, "Card", {});

    Root next;
    drive::show(next, {1280, 800});
    const QString told = "This was not saved when the program ended: " + lost.number + ", " + sale.number + ". It is kept in " +
                         QFileInfo(kept[0].path()).fileName() + ".";
    EXPECT_TRUE(drive::waitUntil([&] { return drive::shows(next, told); }));
    drive::grab(next, "banner_held_1280");
    next.resize(800, 600);
    drive::grab(next, "banner_held_800");
    next.resize(560, 800);
    drive::grab(next, "banner_held_560");
    drive::click(next, "Bring them back");
    EXPECT_TRUE(drive::waitUntil([&] { return !drive::shows(next, "Bring them back"); }));
    drive::grab(next, "banner_held_done");
    EXPECT_TRUE(store->job(lost.id) && store->sales().contains(sale.id) && store->sales().contains(later.id));
    EXPECT_EQ(store->item("cable")->stock, 2);
    EXPECT_FALSE(QFile::exists(kept[0].path()) || !HeldSave::aside().isEmpty());
}

#ifdef __linux__
TEST_F(DataBannerTest, theBarBelowNamesThePhotosThatABackupLacks) {
    const Job job = store->createJob({}, {}, "Cracked");
    await(store->addPhoto(job.id, "photo", "jpg"));
    const QString photo = store->job(job.id)->photos.at(0).file;
    QFile::remove(store->mediaFile(photo));
    ASSERT_TRUE(QFile::link("/proc/self/mem", store->mediaFile(photo)));  // it opens, but cannot be read
    await(store->exportBackup(path("b.zip")));
    drive::settle();
    drive::click(window, "Backed up, but not every file could be read");
    EXPECT_TRUE(drive::waitUntil([&] {
        for (const QWidget* widget : window.findChildren<QWidget*>())
            if (widget->accessibleName().contains("Job " + job.number + ": " + photo)) return true;
        return false;
    }));
    drive::grab(window, "missing_in_backup");
}
#endif
