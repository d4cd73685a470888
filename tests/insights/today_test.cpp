#include "insights/today.h"

#include <gmock/gmock.h>

#include "insights/attention.h"
#include "insights/today_prefs.h"
#include "support/store_fixture.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using std::chrono::hours;
using std::chrono::minutes;

class Today : public StoreTest {
protected:
    Today() {
        data.settings.technicians = {"Mia", "Jon"};
        data.customers.append({.id = "ben", .name = "Ben  Holm"});
        data.customers.append({.id = "firm", .kind = CustomerKind::business, .name = "Lund Ltd", .contactPerson = " Ida Lund "});
        data.devices.append({.id = "phone", .brand = "Acme", .model = "One"});
    }

    Job& add(const QString& id, JobStatus status, const QString& technician = "Mia") {
        return data.jobs.append({.id = id,
                                 .number = id,
                                 .customerId = "ben",
                                 .deviceId = "phone",
                                 .technician = technician,
                                 .status = status,
                                 .problem = "Broken",
                                 .createdAt = now - days(50),
                                 .updatedAt = now - days(40) + minutes(data.jobs.size())});
    }
    static void price(Job& job, double amount) { job.lineItems = {{.description = "Labour", .qty = 1, .unitPrice = amount}}; }

    TodayModel build(TodayView view = TodayView::owner) {
        store->apply(data);
        return buildToday(*store, "Mia", now, view);
    }
    static QStringList idsOf(const auto& entries) {
        QStringList ids;
        for (const auto& entry : entries) ids << entry.job->id;
        return ids;
    }
    static QStringList figures(const TodayModel& model) {
        QStringList texts;
        for (const Headline& h : model.headlines) texts << h.label + ' ' + h.value;
        return texts;
    }
    /// Puts the PIN lock in force and signs Jon in, who may not see reports.
    void lockFor(const StaffProfile& jon) {
        await(store->setPin("Mia", "1234"));
        await(store->setPin("Jon", "5678"));
        store->updateSettings([&](AppSettings& settings) {
            settings.staffLock = true;
            settings.staff["Mia"].owner = true;
            settings.staff["Jon"].owner = false;
            settings.staff["Jon"].permissions = jon.permissions;
            settings.staff["Jon"].todayView = jon.todayView;
        });
        ASSERT_TRUE(await(store->signIn("Jon", "5678")));
    }

    const DateTime now = DateTime::local(2026, 3, 30, 17, 30);  // the day after the clocks went forward
    ShopData data;
};

TEST_F(Today, NeedsComeByKindTheLatestFirst) {
    const auto bill = [&](Job& job, double amount, int daysAgo) {
        price(job, amount);
        job.invoiceNumber = "INV-" + job.id;
        job.invoiceDate = now - days(daysAgo);
    };
    bill(add("unpaid", JobStatus::collected), 0.01, 15);
    bill(add("notYetDue", JobStatus::collected), 10, 14);
    bill(add("cancelled", JobStatus::cancelled), 10, 60);
    data.settings.cashRounding = 0.5;
    for (const double paid : {10.5, 10.2}) {  // what was rounded to coins years ago isn't owed
        Job& job = add("paid " + QString::number(paid), JobStatus::collected);
        price(job, 10);
        job.payments << Payment{.at = now - days(40), .amount = paid, .method = "Cash"};
    }
    add("quote", JobStatus::awaitingApproval).quoteSentAt = now - days(15);
    add("approved", JobStatus::awaitingApproval).quoteSentAt = now - days(15);
    data.jobs.edit("approved")->approved = true;
    add("forgotten", JobStatus::ready, "Jon").readyAt = now - days(30);
    add("waiting", JobStatus::ready).readyAt = now - days(29);
    add("lateToday", JobStatus::repairing).promisedAt = now - minutes(30);
    add("lateYesterday", JobStatus::intake, "Jon").promisedAt = now - days(1);

    const TodayModel model = build();
    EXPECT_THAT(idsOf(model.needs), ElementsAre("lateToday", "lateYesterday", "forgotten", "quote"));
    EXPECT_EQ(model.needs[0].detail, "Promised 17:00");
    EXPECT_EQ(model.needs[1].detail, "Promised 29.03.2026");
    EXPECT_EQ(model.needs[1].customer, "Ben  Holm");
    EXPECT_EQ(model.needs[1].device, "Acme One");
    EXPECT_EQ(model.moreNeeds, 2);
    EXPECT_EQ(model.dueOrLate, 2);

    EXPECT_THAT(idsOf(build(TodayView::bench).needs), ElementsAre("lateToday", "quote"));

    for (const int ago : {3, 1, 2}) {
        Job& job = add("untold " + QString::number(ago), JobStatus::ready);
        job.readyAt = now - days(ago);
        job.untold = MessageKind::ready;
    }
    EXPECT_THAT(idsOf(build().needs), ElementsAre("untold 1", "untold 2", "lateToday", "lateYesterday"));
}

TEST_F(Today, AnInvoiceForSeveralJobsIsRemindedOfOnce) {
    data.invoices.append({.id = "both", .number = "INV-1", .customerId = "ben", .jobIds = {"first", "second"}});
    for (const QString& id : data.invoices.at(0).jobIds) {
        Job& job = add(id, JobStatus::collected);
        price(job, 100);
        job.invoiceNumber = "INV-1";
        job.combinedInvoiceId = "both";
        job.invoiceDate = now - days(20);
    }
    const TodayModel model = build();
    ASSERT_THAT(idsOf(model.needs), ElementsAre("first"));
    EXPECT_EQ(model.needs[0].detail, "200,00 € overdue");
    EXPECT_EQ(attentionIn(*store, now).overdue, 1);

    data.jobs.editAt(0).payments << Payment{.amount = 200};  // a deposit that is enough for both
    EXPECT_THAT(build().needs, IsEmpty());
    EXPECT_EQ(attentionIn(*store, now), Attention());
    for (const Job& job : store->jobs()) EXPECT_FALSE(needsAttention(job, *store, now)) << "the list tells the same as the count";
}

TEST_F(Today, FiguresOfTheDayAndTheMonth) {
    add("a", JobStatus::testing).promisedAt = now + hours(1);
    add("b", JobStatus::repairing, "Jon").promisedAt = now - days(2);
    Job& ready = add("c", JobStatus::ready);
    ready.readyAt = now - days(1);
    ready.createdAt = now - days(2) - hours(12);
    ready.promisedAt = now - days(1) - minutes(5);
    price(ready, 12);
    add("d", JobStatus::awaitingApproval).quoteSentAt = now;
    Job& paid = add("e", JobStatus::collected);
    paid.createdAt = now - hours(12);
    paid.completedAt = now;  // nobody had said that it is ready
    paid.promisedAt = now - minutes(5);
    for (int ago : {0, 2, 9}) paid.payments << Payment{.at = now - days(ago), .amount = 10.0 + ago, .method = "Card"};

    const TodayModel model = build();
    EXPECT_THAT(figures(model), ElementsAre("Money in today 10,00 €", "Jobs on the go 3", "Late 1", "Ready to collect 1"));
    EXPECT_EQ(model.headlines[0].delta, "28.03 · 12,00 €");
    EXPECT_EQ(model.headlines[2].tone, DeltaTone::bad);
    EXPECT_EQ(model.headlines[3].delta, "12,00 € due");
    EXPECT_EQ((*model.moneyIn)[4], 19);
    EXPECT_EQ((*model.moneyInWeekBefore)[11], 19);
    EXPECT_EQ(model.daysToReady, 1);
    EXPECT_EQ(model.lateThisMonth, 3);
    EXPECT_EQ(repairsByDay(*store, now, 0)[12], 1);
    EXPECT_EQ(repairsByDay(*store, now, 0)[13], 1);
    QList<int> counts;
    for (const Stage& stage : model.stages) counts << stage.count;
    EXPECT_THAT(counts, ElementsAre(0, 0, 1, 2, 1));

    EXPECT_THAT(figures(build(TodayView::bench)), ElementsAre("My jobs 2", "My late 0", "Due today 1"));
    lockFor({.permissions = {Permission::counter}});
    const TodayModel withoutReports = buildToday(*store, "Jon", now, TodayView::owner);
    EXPECT_FALSE(withoutReports.moneyIn);
    for (const ActivityEntry* entry : withoutReports.activity) EXPECT_EQ(entry->user, "Jon") << entry->text.toStdString();
    EXPECT_THAT(figures(withoutReports), ElementsAre("Ready to collect 1", "Due today 1", "Waiting for an answer 1"));
}

TEST_F(Today, ReadyTilesTellWhatIsOwed) {
    const struct {
        const char* id;
        int days;
        double price, paid;
        ReadyTone tone;
        double due;
    } cases[] = {{"due", 3, 12, 0, ReadyTone::due, 12},
                 {"paid", 2, 12, 12, ReadyTone::paid, 0},
                 {"overpaid", 1, 12, 20, ReadyTone::paid, 0},
                 {"long", 30, 12, 0, ReadyTone::long_, 12}};  // what nobody fetches hides nothing
    for (const auto& c : cases) {
        Job& job = add(c.id, JobStatus::ready);
        job.readyAt = now - days(c.days);
        price(job, c.price);
        if (c.paid > 0) job.payments = {{.amount = c.paid}};
    }
    const TodayModel model = build();
    ASSERT_EQ(model.readyTiles.size(), 4);
    for (int i = 0; i < 4; ++i) {
        SCOPED_TRACE(cases[i].id);
        EXPECT_EQ(model.readyTiles[i].job->id, cases[i].id);
        EXPECT_EQ(model.readyTiles[i].days, cases[i].days);
        EXPECT_EQ(model.readyTiles[i].tone, cases[i].tone);
        EXPECT_EQ(model.readyTiles[i].due, cases[i].due);
    }
}

TEST_F(Today, BenchesShowEachTechniciansLatestJob) {
    add("old", JobStatus::repairing).promisedAt = now + days(2);
    add("free", JobStatus::intake, " ");
    add("soon", JobStatus::diagnosing).promisedAt = now + days(1);
    price(*data.jobs.edit("soon"), 10);
    add("whenever", JobStatus::awaitingApproval).repairTitle = " New screen ";
    add("same", JobStatus::testing, " Mia ");
    for (const char* name : {"A", "B", "C", "D"}) add(name, JobStatus::intake, name);

    const TodayModel model = build(TodayView::bench);
    EXPECT_THAT(idsOf(model.benches), ElementsAre("D", "C", "B", "A"));
    EXPECT_EQ(model.myBench->job->id, "whenever");
    EXPECT_EQ(model.myBench->title, "New screen");
    EXPECT_THAT(idsOf(model.myQueue), ElementsAre("soon", "old", "whenever"));
    EXPECT_EQ(model.myQueue[0].action, BenchAction::sendQuote);
    EXPECT_EQ(model.myQueue[0].step, 2);
    EXPECT_EQ(model.myQueue[1].action, BenchAction::markReady);
    EXPECT_THAT(idsOf(model.unassigned), ElementsAre("free"));
    EXPECT_EQ(model.unassigned[0].action, BenchAction::take);
    data.jobs.edit("soon")->invoiceNumber = "F-1";
    EXPECT_EQ(build(TodayView::bench).myQueue[0].action, BenchAction::open) << "nobody is asked about what is billed";
}

TEST_F(Today, TheDayListHoldsWhatHappensTodayAndWasLeftUndone) {
    add("promised", JobStatus::ready).promisedAt = now - hours(3);
    add("cancelled", JobStatus::cancelled).promisedAt = now;
    add("pickup", JobStatus::ready).pickupAt = now - hours(1);
    data.jobs.edit("pickup")->customerId = "firm";
    data.orders.append({.number = "PO-1", .lines = {{.qty = 2}, {.qty = 3}}, .expectedAt = now - hours(5)});
    data.orders.append({.number = "PO-2", .status = OrderStatus::cancelled, .expectedAt = now});
    data.todayNotes.append({.text = "Call the landlord", .at = now, .done = true, .by = "Jon"});
    data.orders.append({.number = "PO-3", .status = OrderStatus::sent, .lines = {{.qty = 1}}, .expectedAt = now - days(2)});
    data.orders.append({.number = "PO-4", .status = OrderStatus::received, .expectedAt = now - days(2)});
    data.todayNotes.append({.text = "Buy stamps", .at = now - days(1)});
    data.todayNotes.append({.text = "Done yesterday", .at = now - days(1), .done = true});
    data.todayNotes.append({.text = "Tomorrow", .at = now + days(1)});

    QStringList lines;
    for (const CheckItem& item : build().dayList) lines << item.title + " | " + item.subtitle + (item.done ? " ✓" : "");
    EXPECT_THAT(lines, ElementsAre("Parts delivery | PO-3 · 1 items", "Buy stamps | ", "Parts delivery | PO-1 · 5 items",
                                   "Acme One promised to Ben | Job promised ✓", "Ida collects Acme One | Job pickup",
                                   "Call the landlord | Jon ✓"));
}

TEST_F(Today, EveryPcRemembersItsView) {
    EXPECT_EQ(resolveTodayView(*store), TodayView::owner);
    const std::optional<DateTime> saved = store->savedAt();
    setTodayView(*store, TodayView::counter);
    EXPECT_EQ(store->savedAt(), saved);
    restart();
    EXPECT_EQ(resolveTodayView(*store), TodayView::counter);

    const QString file = TodayPrefs::fileFor(store->folder(), store->pcId());
    for (const char* damaged : {"{\"view\":\"Counter\"}", "[", "[]"}) {
        QFile prefs(file);
        ASSERT_TRUE(prefs.open(QIODevice::WriteOnly));
        prefs.write(damaged);
        prefs.close();
        restart();
        EXPECT_EQ(resolveTodayView(*store), TodayView::owner) << damaged;
    }
}

TEST_F(Today, WithTheStaffLockTheViewBelongsToThePerson) {
    lockFor({.permissions = {Permission::counter}, .todayView = TodayView::owner});
    EXPECT_EQ(resolveTodayView(*store), TodayView::bench);  // no right to see reports
    setTodayView(*store, TodayView::counter);
    EXPECT_EQ(store->profileOf("Jon")->todayView, TodayView::counter);
    EXPECT_EQ(resolveTodayView(*store), TodayView::counter);
    store->signOut();
    EXPECT_EQ(resolveTodayView(*store), TodayView::bench);
}

TEST_F(Today, GettingStartedLooksPastTheSampleData) {
    const auto done = [&] {
        QList<StartStep> steps;
        for (const GettingStarted& step : gettingStarted(*store))
            if (step.done) steps << step.step;
        return steps;
    };
    add("sample", JobStatus::intake);
    data.settings.demoIds = {"sample", "ben", "firm"};
    store->apply(data);
    EXPECT_THAT(done(), IsEmpty());
    EXPECT_TRUE(gettingStartedVisible(*store));
    store->createJob("ben", "phone", "Real");
    EXPECT_THAT(done(), ElementsAre(StartStep::device));
    store->noteAutoBackup(DateTime::now());
    EXPECT_THAT(done(), ElementsAre(StartStep::device)) << "that one breaks with the computer";
    store->updateSettings([](AppSettings& settings) { settings.backupElsewhere = true; });
    EXPECT_THAT(done(), ElementsAre(StartStep::device, StartStep::backup));

    store->updateSettings([](AppSettings& settings) { settings.hideGetReady = true; });
    EXPECT_FALSE(gettingStartedVisible(*store));
    store->updateSettings(showGettingStartedAgain);
    EXPECT_TRUE(gettingStartedVisible(*store));
}

}  // namespace
