#include "ui/jobs/jobs_page.h"

#include "models/format.h"
#include "support/check_in_fixture.h"
#include "ui/jobs/job_details.h"
#include "ui/pages.h"

using namespace ui;

namespace {

const QString search = "Search job number, customer, device, serial, problem…";

class Jobs : public ScreenTest {
protected:
    Jobs() {
        setNow(DateTime::local(2026, 3, 4, 10));
        store->updateSettings([](AppSettings& s) { s.defaultTechnician = "Mia"; });
        store->upsertCustomer({.id = "anna", .name = "Anna Berg", .email = "anna@example.com", .phone = "+45 12 30 99 99"});
        store->upsertCustomer({.id = "fixit",
                               .kind = CustomerKind::business,
                               .name = "Fixit ApS",
                               .contactPerson = "Bo",
                               .registrationNo = "DK77"});
        store->upsertDevice({.id = "phone", .customerId = "anna", .brand = "Apple", .model = "iPhone 15", .serial = "SER-42"});
    }
    ~Jobs() override {
        if (page) Navigator::of(page.get()).closeAll();
        drive::settle();
    }

    QString add(JobStatus status = JobStatus::intake, const QString& customer = "anna", const QString& problem = "Cracked") {
        const QString id = store->createJob(customer, "phone", problem).id;
        store->setStatus(id, status);
        return id;
    }
    void promise(const QString& id, DateTime at) {
        store->editJob(id, [&](Job& job) { job.promisedAt = at; });
    }
    void open(QSize size = {1280, 800}) {
        page = std::make_unique<JobsPage>();
        drive::show(*page, size);
    }
    void ask(const QString& request) {
        jobFilterRequest().set(request);
        drive::settle();
    }
    /// Which of these jobs the page shows, by their place in the list.
    QList<int> shownOf(const QStringList& ids) {
        QList<int> shown;
        for (int i = 0; i < ids.size(); ++i)
            for (const QWidget* widget : page->findChildren<QWidget*>())
                if (widget->isVisible() && widget->accessibleName().startsWith(store->job(ids[i])->number)) {
                    shown << i;
                    break;
                }
        return shown;
    }
    /// On the board.
    void dragTo(const QString& id, const QString& column) {
        QWidget* card = drive::find(*page, store->job(id)->number + " · Apple iPhone 15");
        const QWidget* head = drive::find(*page, column);
        const QPoint to = card->mapFromGlobal(head->mapToGlobal(QPoint(20, 100)));
        drag(*card, {{20, 20}, {60, 30}, to});
    }
    void click(const QString& name) { drive::click(*page, name); }
    void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) { drive::press(*page, key, modifiers); }
    bool shows(const QString& text) { return drive::shows(*page, text); }

    std::unique_ptr<JobsPage> page;
};

// ---- which jobs are listed -----------------------------------------------------------------------

TEST_F(Jobs, filtersAndRequestsChooseTheJobs) {
    using enum JobStatus;
    const QStringList jobs{add(intake), add(diagnosing), add(repairing), add(testing),
                           add(ready),  add(collected),  add(cancelled)};
    promise(jobs[0], DateTime::now() - days(1));
    promise(jobs[4], DateTime::now() - days(1));  // late, but ready
    store->editJob(jobs[1], [](Job& job) { job.technician = "Somebody else"; });
    store->addLine(jobs[5], {.description = "Display", .qty = 1, .unitPrice = 250});
    store->issueInvoice(jobs[5]);
    open();

    const struct {
        QString request, chip;
        QList<int> shown;
    } cases[] = {
        {"active", "Open", {0, 1, 2, 3, 4}},
        {"ready", "Ready to collect", {4}},
        {"unpaid", "Unpaid", {5}},
        {"all", "All", {0, 1, 2, 3, 4, 5, 6}},
        {"attention", "Needs you now", {0}},
        {"onthego", "Jobs on the go", {0, 1, 2, 3}},
        {"mine", "My jobs", {0, 2, 3}},
        {"late", "Late", {0}},
        {"stage:repairing", "Stage: " + label(repairing), {2, 3}},
        {"stage:testing", "Stage: " + label(testing), {3}},
        {"stage:nothing", "Needs you now", {0}},  // only takes the last request back
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.request.toStdString());
        drive::type(*page, search, "no such job");
        ask(c.request);
        EXPECT_EQ(shownOf(jobs), c.shown);
        EXPECT_TRUE(drive::isOn(*page, c.chip));
    }
    ask("late");
    click("Late");
    EXPECT_FALSE(shows("Late")) << "a click takes the request back";

    // After 30 days on the shelf a device needs somebody, after 29 it doesn't.
    passTime(days(29));
    ask("attention");
    EXPECT_FALSE(shownOf(jobs).contains(4));
    passTime(days(1));
    ask("attention");
    EXPECT_TRUE(shownOf(jobs).contains(4));
}

TEST_F(Jobs, aSearchFindsJobsByAllThatPeopleKnowOfThem) {
    const QStringList jobs{add(JobStatus::collected), add(JobStatus::intake, "fixit", "Wet")};
    store->editJob(jobs[1], [](Job& job) { job.deviceId = "gone"; });
    open();
    const struct {
        QString typed;
        QList<int> shown;
    } cases[] = {
        {"ANNA", {0}},
        {"ser-4", {0}},
        {"iphone", {0}},
        {"12 3", {0}},
        {" wet ", {1}},
        {"bo", {1}},
        {"dk77", {}},  // that is for the search of customers
        {"   ", {1}},  // none at all: the filter holds
        {store->job(jobs[0])->number, {0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.typed.toStdString());
        drive::type(*page, search, c.typed);
        EXPECT_EQ(shownOf(jobs), c.shown);
    }
    // What changed since is found at once.
    drive::type(*page, search, "carla");
    EXPECT_TRUE(shows("Nothing here"));
    store->upsertCustomer({.id = "anna", .name = "Carla Berg"});
    drive::settle();
    EXPECT_EQ(shownOf(jobs), QList<int>{0});
    drive::type(*page, search, "w");
    drive::point(*page, "Board");
    drive::write(*page, "et");
    EXPECT_EQ(drive::findField(*page, search)->property("text").toString(), "wet") << "who searches types on";
}

// ---- by keyboard -----------------------------------------------------------------------------------

TEST_F(Jobs, aJobIsFoundOpenedAndMovedOnByKeyboard) {
    const QString other = add(), id = add(JobStatus::repairing, "fixit");
    store->log("Invoice F-" + store->job(id)->number + " issued");  // it has nothing to do with this job
    open();
    drive::tabTo(*page, search);
    QTest::keyClicks(page->focusWidget(), "fixit");
    press(Qt::Key_Return);  // before the list is rebuilt
    EXPECT_EQ(focusedJob().get(), id);
    EXPECT_TRUE(shows("Job details"));
    EXPECT_FALSE(drive::findAll(*page, "Latest").isEmpty());
    for (const QWidget* text : page->findChildren<QWidget*>()) EXPECT_FALSE(text->accessibleName().contains("Invoice F-"));
    drive::grab(*page, "jobs_details");

    press(Qt::Key_R, Qt::ControlModifier);
    EXPECT_EQ(store->job(id)->status, JobStatus::ready);
    press(Qt::Key_Escape);
    Printer printer;
    press(Qt::Key_P, Qt::ControlModifier);
    EXPECT_EQ(printer.asked, QStringList("Label_" + store->job(id)->number + ".pdf"));
    press(Qt::Key_I, Qt::ControlModifier | Qt::AltModifier);
    EXPECT_FALSE(shows("Job details"));
    press(Qt::Key_I, Qt::ControlModifier | Qt::AltModifier);

    press(Qt::Key_Return);
    EXPECT_EQ(Navigator::of(page.get()).depth(), 1) << "the job is open";
    press(Qt::Key_Escape);
    press(Qt::Key_Down);
    EXPECT_EQ(focusedJob().get(), id) << "the last one stays selected";

    ask("active");
    press(Qt::Key_Up);
    EXPECT_EQ(focusedJob().get(), other);
    click("Closed");
    EXPECT_EQ(focusedJob().get(), QString()) << "hidden by the filter";
}

TEST_F(Jobs, aSecondClickOnAJobOpensIt) {
    for (int i = 0; i < 20; ++i) add();
    const QString id = store->jobs().at(3).id, row = store->job(id)->number + "  ·  Apple iPhone 15";
    open();
    const auto place = [&] { return drive::find(*page, row)->mapTo(page.get(), QPoint()); };
    const QPoint before = place();
    click(row);
    EXPECT_EQ(focusedJob().get(), id);
    EXPECT_EQ(place(), before) << "the second click would hit something else";
    click(row);  // the frame of the selection lies over the row
    EXPECT_EQ(Navigator::of(page.get()).depth(), 1);
}

TEST_F(Jobs, theDetailsOfferWhatTheJobsOwnPageOffers) {
    const QString id = add(JobStatus::repairing);
    store->addLine(id, {.description = "Display", .qty = 1, .unitPrice = 100});
    open();
    press(Qt::Key_Down);
    EXPECT_TRUE(shows("Mark ready"));
    store->markQuoteSent(id);
    drive::settle();
    EXPECT_FALSE(shows("Mark ready")) << "the customer has not answered yet";
    click("Message");
    EXPECT_TRUE(drive::isOn(*page, "Quote to approve"));
}

TEST_F(Jobs, aScannedLabelOpensItsJobWhereverTheFocusIs) {
    const QString id = add(JobStatus::collected), number = store->job(id)->number;
    open();
    const auto opens = [&] {
        const bool isOpen = Navigator::of(page.get()).depth() == 1 && shows(number);
        Navigator::of(page.get()).closeAll();
        drive::settle();
        return isOpen;
    };
    for (const char* place : {"Closed", "Board", "List"}) {
        click(place);
        drive::scan(*page, number);
        EXPECT_TRUE(opens()) << place;
    }
    drive::type(*page, search, number.toLower());
    press(Qt::Key_Return);
    EXPECT_TRUE(opens()) << "typed to its end";
    drive::find(*page, "List")->setFocus();
    drive::scan(*page, "352099001761481");
    EXPECT_TRUE(shows("No job matches your search. Check the spelling or search for less.")) << "any other code is searched for";
}

TEST_F(Jobs, theSelectedRowOfALongListIsInSight) {
    for (int i = 0; i < 30; ++i) add();
    open({900, 500});
    drive::tabTo(*page, search);
    press(Qt::Key_Down);
    for (int i = 0; i < 12; ++i) press(Qt::Key_Down);
    const QWidget* row = drive::find(*page, store->job(focusedJob().get())->number + "  ·  Apple iPhone 15");
    ASSERT_TRUE(row);
    EXPECT_FALSE(row->visibleRegion().isEmpty());
}

// ---- board, schedule and details -------------------------------------------------------------------

TEST_F(Jobs, aLongColumnScrollsByItselfAndBuildsOnlyWhatIsInSight) {
    for (int i = 0; i < 40; ++i) add();
    open({1280, 800});
    click("Board");
    int cards = 0;
    for (const QWidget* widget : page->findChildren<QWidget*>())
        cards += widget->isVisible() && widget->focusPolicy() && widget->accessibleName().endsWith(" · Apple iPhone 15");
    EXPECT_GT(cards, 3);
    EXPECT_LT(cards, 12);

    page->resize(1280 - 240, 800);  // beside the sidebar
    drive::settle();
    for (const JobStatus stage : jobStages) {
        const QWidget* name = drive::find(*page, label(stage));
        EXPECT_LE(name->sizeHint().width(), name->width()) << label(stage).toStdString();
    }
}

TEST_F(Jobs, whicheverWayAJobIsMarkedReadyItsNewPriceIsAskedAbout) {
    const QString id = add(JobStatus::diagnosing);
    store->approveQuote(id);
    store->addLine(id, {.description = "Display", .qty = 1, .unitPrice = 100});
    open({1700, 800});
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"button", [&] { click("Mark ready"); }},
        {"keys", [&] { press(Qt::Key_R, Qt::ControlModifier); }},
        {"menu",
         [&] {
             click("Open job");
             drive::choose(*page, "Change status", "Ready to collect");
         }},
        {"drag",
         [&] {
             Navigator::of(page.get()).closeAll();
             click("Board");
             dragTo(id, "Ready to collect");
         }},
    };
    press(Qt::Key_Down);
    for (const auto& [way, markReady] : ways) {
        markReady();
        EXPECT_TRUE(shows("Has the customer said yes to " + fmtMoney(100) + "?")) << way;
        click("Not yet");
        EXPECT_EQ(store->job(id)->status, JobStatus::repairing) << way;
    }
}

TEST_F(Jobs, aCardDraggedToAnotherColumnChangesTheStatus) {
    const QString id = add(JobStatus::diagnosing);
    promise(id, DateTime::now() - days(1));
    add(JobStatus::testing);
    open();
    click("Board");
    drive::grab(*page, "jobs_board");
    dragTo(id, "In repair");
    EXPECT_EQ(store->job(id)->status, JobStatus::repairing);
    dragTo(id, "In repair");
    EXPECT_EQ(Navigator::of(page.get()).depth(), 0) << "its own column takes nothing";
    dragTo(id, "Diagnosis");
    click("Cancel");
    EXPECT_EQ(store->job(id)->status, JobStatus::repairing);
}

TEST_F(Jobs, theScheduleGoesByThePromisedDay) {
    const DateTime midnight = DateTime::now().startOfDay();
    const std::pair<std::optional<DateTime>, QString> cases[] = {{midnight - std::chrono::hours(1), "Overdue"},
                                                                 {midnight, "Today"},
                                                                 {midnight + days(1), "This week"},
                                                                 {midnight + days(7), "Later"},
                                                                 {{}, "No date promised"}};
    add(JobStatus::collected);
    open();
    click("Schedule");
    EXPECT_TRUE(shows("There are no open jobs to show."));
    for (const auto& [at, group] : cases) {
        const QString id = add();
        store->editJob(id, [&, at = at](Job& job) { job.promisedAt = at; });
        drive::settle();
        EXPECT_TRUE(shows(group));
        if (group != "No date promised") store->setStatus(id, JobStatus::cancelled);
        drive::settle();
        EXPECT_EQ(shows(group), group == "No date promised");
    }
    for (const auto& [at, group] : cases) store->editJob(add(), [&, at = at](Job& job) { job.promisedAt = at; });
    drive::grab(*page, "jobs_schedule");
}

TEST(JobDetails, tellHowLateAJobIs) {
    using namespace std::chrono;
    const std::pair<minutes, QString> cases[] = {
        {30min, "30 min"}, {24h, "24 h 0 min"}, {47h + 59min, "47 h 59 min"}, {48h, "2 days"}};
    for (const auto& [late, text] : cases) EXPECT_EQ(lateBy(late), text);
}

}  // namespace
