#include "busy_shop.h"
#include "insights/today_prefs.h"
#include "messaging/updates.h"
#include "store/demo_data.h"
#include "ui/today/cards.h"

using namespace ui;
using std::chrono::hours;
using std::chrono::minutes;

TEST_F(TodayTest, everyCardFitsAtEveryWidth) {
    const DateTime now = DateTime::now();
    const auto promised = [](DateTime at) { return [at](Job& job) { job.promisedAt = at; }; };
    add(JobStatus::repairing, promised(now - minutes(80)));
    add(JobStatus::testing, [&](Job& job) { job.repairTitle = "New battery, a new back glass and a good clean of the port"; });
    add(
        JobStatus::intake, [](Job& job) { job.technician.clear(); }, true);
    for (int i = 0; i < 9; ++i)
        add(
            JobStatus::ready, [&](Job& job) { job.readyAt = now - days(i * 5); }, i % 2, i % 3 * 79.5);
    for (int i = 0; i < 5; ++i)
        add(
            JobStatus::awaitingApproval, [&](Job& job) { job.quoteSentAt = now - days(i * 4); }, i % 2, 120);
    store->addSelfCheckIn({.name = "Clara Skov", .phone = "20304050", .brand = "Acme", .model = "Two", .problem = "Too hot"});
    store->addTodayNote("Call the landlord about the sign", now + hours(1));
    store->noteAutoBackup(now, std::make_exception_ptr(std::runtime_error("disk")));
    show({1280, 700});
    for (const TodayView view : {TodayView::owner, TodayView::bench, TodayView::counter}) {
        setTodayView(*store, view);
        for (const int width : {1280, 1000, 700, 480}) {
            SCOPED_TRACE(QString("%1 at %2").arg(nameOf(view)).arg(width).toStdString());
            page->resize(width, 700);
            drive::settle();
            for (QWidget* control : page->findChildren<QAbstractButton*>()) {
                if (!control->isVisible()) continue;
                const QRect area(control->mapTo(page.get(), QPoint()), control->size());
                EXPECT_TRUE(area.left() >= 16 && area.right() <= width - 16) << control->accessibleName().toStdString();
            }
        }
        page->resize(1000, 1600);
        drive::grab(*page, "today_" + nameOf(view));
    }
}

TEST_F(TodayTest, aScanLeadsToTheJobOfTheLabelOrDevice) {
    Device phone = *store->device("phone");
    phone.serial = "352099001761481";
    store->upsertDevice(phone);
    const QString id = add(JobStatus::repairing);
    show();
    drive::scan(*page, store->job(id)->number);
    EXPECT_EQ(focusedJob().get(), id);
    Navigator::of(page.get()).closeAll();
    drive::scan(*page, phone.serial);
    EXPECT_EQ(Navigator::of(page.get()).depth(), 1);
    EXPECT_TRUE(shows("Anna Berg · In repair"));
    Navigator::of(page.get()).closeAll();

    store->upsertItem({.name = "USB-C cable", .sku = "GL-7", .price = 12});
    drive::scan(*page, "GL-7");
    EXPECT_TRUE(shows("USB-C cable · " + fmtMoney(12))) << "an article leads nowhere, but is known";
    drive::scan(*page, "5701234567899");
    EXPECT_TRUE(shows("5701234567899: No matches."));
}

TEST_F(TodayTest, headlinesLeadToTheJobsTheyCount) {
    add(JobStatus::repairing, [](Job& job) { job.promisedAt = DateTime::now() - hours(30); });
    show();
    const struct {
        TodayView view;
        const char *headline, *filter;
    } cases[] = {{TodayView::owner, "Jobs on the go", "onthego"},
                 {TodayView::owner, "Late", "late"},
                 {TodayView::bench, "My jobs", "mine"},
                 {TodayView::bench, "My late", "late:mine"},
                 {TodayView::counter, "Ready to collect", "ready"},
                 {TodayView::counter, "Due today", "schedule"},
                 {TodayView::counter, "Waiting for an answer", "approval"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.headline);
        setTodayView(*store, c.view);
        drive::settle();
        drive::tabTo(*page, c.headline);
        drive::press(*page, Qt::Key_Return);
        EXPECT_EQ(jobFilterRequest().take(), c.filter);
        EXPECT_EQ(shellGoTo().take(), Destination::jobs);
    }
}

TEST_F(TodayTest, headlinesShareTheirLines) {
    setTodayView(*store, TodayView::bench);
    show();
    for (const int room : {719, 720}) {
        page->resize(room + 32, 800);
        drive::settle();
        EXPECT_EQ(topOf(highest("My jobs")), topOf(highest("My late")));
        EXPECT_EQ(topOf(highest("My late")) == topOf(highest("Due today")), room == 720) << room;
    }
}

TEST_F(TodayTest, collectGoesTheShortestWay) {
    show({1000, 400});
    const QString running = add(JobStatus::repairing);
    drive::settle();
    click("Collect");
    EXPECT_TRUE(shows(store->job(running)->number + " · Acme One")) << "somebody asks for it before it is ready";
    Navigator::of(page.get()).closeAll();

    const QString first = add(JobStatus::ready);
    drive::settle();
    QTest::mouseClick(highest("Collect"), Qt::LeftButton);
    drive::settle();
    EXPECT_TRUE(shows("Collect " + store->job(first)->number));
    Navigator::of(page.get()).closeAll();

    add(JobStatus::ready, {}, true);
    drive::settle();
    QWidget* tile = drive::find(*page, "Zen Book 14, Bo Lund");
    ASSERT_TRUE(tile);
    EXPECT_GT(topOf(tile), 400);
    QTest::mouseClick(highest("Collect"), Qt::LeftButton);
    EXPECT_TRUE(drive::waitUntil([&] { return topOf(tile) < 300; }));
}

TEST_F(TodayTest, theBackupNoticeGoesByTheLastBackupOfAnyKind) {
    add(JobStatus::intake);
    const DateTime now = DateTime::now();
    const auto backedUp = [&](std::optional<DateTime> byHand, std::optional<DateTime> byItself) {
        store->updateSettings([&](AppSettings& settings) {
            settings.lastBackupAt = byHand;
            settings.lastAutoBackupAt = byItself;
        });
        drive::settle();
    };
    show();
    EXPECT_TRUE(shows("No backup yet. Everything is on this computer only."));
    backedUp({}, now - hours(15));
    EXPECT_FALSE(shows("Back up now"));
    backedUp(now - days(30), now - days(8));
    EXPECT_TRUE(shows("Last backup 10.03.2026. Make one at least once a week."));
    loadDemoData(*store);
    drive::settle();
    EXPECT_FALSE(shows("Back up now"));
    click("Remove sample data");
    click("Remove");
    EXPECT_TRUE(shows("Back up now"));
}

TEST_F(TodayTest, thePageFollowsWhoWorksHere) {
    lock("Ben");
    show();
    EXPECT_TRUE(shows("Good afternoon, Ben"));
    EXPECT_TRUE(drive::isOn(*page, "Bench"));
    for (const char* hidden : {"Owner", "Sell at the counter", "Open the activity log"}) EXPECT_FALSE(shows(hidden)) << hidden;
    click("Counter");
    EXPECT_TRUE(drive::isOn(*page, "Counter"));
    EXPECT_EQ(store->profileOf("Ben")->todayView, TodayView::counter);
    store->noteAutoBackup(DateTime::now(), std::make_exception_ptr(std::runtime_error("disk")));
    drive::settle();
    EXPECT_TRUE(shows("Tell the owner. Only the owner can open the backup settings."));
    EXPECT_FALSE(shows("Backup settings"));
}

TEST_F(TodayTest, aNewDayIsShownWithTheNextRebuild) {
    add(JobStatus::repairing, [](Job& job) { job.promisedAt = DateTime::now() + hours(3); });
    show();
    EXPECT_TRUE(shows("Nothing urgent."));
    setNow(DateTime::local(2026, 3, 19, 0, 0, 1));
    page->rebuild();  // as the shell does after midnight
    drive::settle();
    EXPECT_TRUE(shows("Working late"));
    EXPECT_TRUE(shows("19.03.2026"));
    EXPECT_TRUE(shows("Late · Promised 18.03.2026"));
}

TEST_F(TodayTest, whatIsNewIsToldOnce) {
    show();
    click("What's new in 2.0.0");
    EXPECT_TRUE(shows("Close"));
    drive::press(*page, Qt::Key_Escape);
    EXPECT_FALSE(shows("What's new in 2.0.0"));

    lock("Ben");  // never saw any notes: began with this version
    EXPECT_FALSE(shows("What's new in 2.0.0"));
    store->updateSettings([](AppSettings& settings) { settings.staff["Ben"].seenVersion = "1.10.0"; });
    drive::settle();
    click("What's new in 2.0.0");
    EXPECT_EQ(store->profileOf("Ben")->seenVersion, "2.0.0");
    store->signOut();
    drive::press(*page, Qt::Key_Escape);
    EXPECT_FALSE(shows("What's new in 2.0.0"));
}

TEST_F(TodayTest, aNewVersionIsToldAsWideAsThePageIs) {
    availableUpdate().set(UpdateInfo{"9.0.0", "https://example.com"});  // found before the page is opened
    for (const int width : {1280, 480}) {
        show({width, 800});
        const int below = topOf(highest("Download")) - topOf(highest("Version 9.0.0 is available"));
        EXPECT_EQ(below > 15, width == 480) << below;
    }
    availableUpdate().set({});
    drive::settle();
    EXPECT_FALSE(shows("Download"));
}
