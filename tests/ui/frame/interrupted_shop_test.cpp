#include "bench/bench_meter.h"
#include "models/format.h"
#include "support/chance.h"
#include "support/sample_records.h"
#include "support/ui_fixture.h"
#include "ui/bench/bench.h"
#include "ui/frame/root.h"
#include "ui/shared/destinations.h"

using namespace ui;

namespace {

/// Two people at one PC sell and measure, and whatever they do is interrupted. --gtest_repeat tries further days; HAND=123
/// begins with that one.
class InterruptedShop : public ScreenTest, protected Chance {
protected:
    InterruptedShop() {
        setNow(DateTime::local(2026, 3, 5, 9));
        store->updateSettings([](AppSettings& s) {
            s.setupDone = true;
            s.recoveryHash = "known";
            s.technicians = {"Ada", "Ben"};
            for (const QString& name : s.technicians) s.staff[name].owner = true;
        });
        for (const char* name : {"Ada", "Ben"}) await(store->setPin(name, "1111"));
        store->turnLockOn("Ada");
        BenchPrefs::of(*store).meter = "manual";
        store->addCustomers({{.id = "anna", .name = "Anna Berg"}, {.id = "carl", .name = "Carl Dahl"}});
        for (const char* id : {"cable", "glass", "case"})
            store->upsertItem({.id = id, .name = QString("The %1").arg(id), .sku = QString(id) + "-1", .price = 10, .stock = 99});
        for (int i = 0; i < 4; ++i) {
            const QString phone = QString("phone %1").arg(i);
            store->upsertDevice({.id = phone, .customerId = i % 2 ? "anna" : "carl", .brand = "Acme", .model = phone});
            store->createJob(i % 2 ? "anna" : "carl", phone, "Dead");
        }
        drive::show(window);
    }
    ~InterruptedShop() override {
        Navigator::of(&window).closeAll();
        dropSale();
        focusedJob().set({});
        drive::settle();
    }

    void click(const QString& name) { drive::click(window, name); }
    bool shows(const QString& text) { return drive::shows(window, text); }
    void goTo(Destination page) {
        if (page != currentDestination()) shellGoTo().set(page);
        drive::settle();
    }
    void interrupt();
    void sell();
    void pay();
    void measure();

    Root window;
    /// What lies at the counter, and who buys it.
    struct {
        QStringList lines;
        QString customerId;
    } sale;
    QStringList happened;
};

/// None of this changes what was begun.
void InterruptedShop::interrupt() {
    const QString jobId = oneOf(store->jobs()).id;
    const int what = below(8);
    happened << "interrupted by " + QString::number(what);
    switch (what) {
        case 0:
            drive::press(window, Qt::Key_K, Qt::ControlModifier);  // the search
            return drive::press(window, Qt::Key_Escape);
        case 1:
            drive::press(window, Qt::Key_N, Qt::ControlModifier);  // a check-in
            return drive::press(window, Qt::Key_Escape);
        case 2:
            drive::scan(window, store->job(jobId)->number);
            EXPECT_TRUE(shows("Overview"));
            return drive::press(window, Qt::Key_Escape);
        case 3:
            if (sale.lines.isEmpty()) return;
            static_cast<QWidget&>(window).close();
            EXPECT_TRUE(drive::waitUntil([&] { return shows("Drop the sale at the counter?"); }, 2000));
            return click("Cancel");
        case 4: {
            const QString before = store->signedIn();
            store->signOut();
            drive::settle();
            await(store->signIn(oneOf<QString>({"Ada", "Ben"}), "1111"));
            if (store->signedIn() != before) sale = {};  // it lies aside
            return drive::settle();
        }
        case 5:
            store->setStatus(jobId, oneOf({JobStatus::collected, JobStatus::repairing}));  // on another PC
            return drive::settle();
        case 6:
            passTime(std::chrono::minutes(10));
            if (sale.lines.isEmpty()) sale.customerId.clear();  // who bought nothing has left
            return;
        default:
            goTo(oneOf({Destination::jobs, Destination::today, Destination::customers}));
    }
}

void InterruptedShop::sell() {
    goTo(Destination::counter);
    const int what = below(6);
    happened << "sold " + QString::number(what);
    if (what == 0) {
        const bool isAnna = maybe(50);
        if (shows("Remove customer")) click("Remove customer");
        click("Add");
        drive::type(window, "Name, phone or email", isAnna ? "anna" : "carl");
        drive::press(window, Qt::Key_Return);
        sale.customerId = isAnna ? "anna" : "carl";
    } else if (what == 1 && sale.lines.size() == 1) {
        click("Fewer");  // it was the wrong one
        sale.lines.clear();
    } else if (what == 2 && !sale.lines.isEmpty()) {
        click("Clear");
        maybe(50) ? click("Undo") : void(sale = {});
    } else {
        const QString id = oneOf<QString>({"cable", "glass", "case"});
        if (sale.lines.contains(id)) return;
        drive::scan(window, id + "-1");
        sale.lines << id;
    }
}

void InterruptedShop::pay() {
    goTo(Destination::counter);
    if (sale.lines.isEmpty()) return;
    happened << "paid";
    click("Card  " + fmtMoney(10.0 * double(sale.lines.size())));
    QStringList sold;
    for (const LineItem& line : store->sales().last().lines) sold << line.itemId;
    EXPECT_EQ(sold, sale.lines);
    EXPECT_EQ(store->sales().last().customerId, sale.customerId);
    click("Done");
    sale = {};
}

void InterruptedShop::measure() {
    goTo(Destination::bench);
    happened << "measured";
    const auto isMine = [&](const Job& job) { return isOpen(job.status) && job.technician == store->actor(); };
    if (shows("All jobs") && maybe(30)) click("All jobs");
    if (!shows("All jobs")) {
        const auto mine = std::ranges::find_if(store->jobs(), isMine);
        if (mine == store->jobs().end()) return;
        click(mine->number + "  ·  " + store->device(mine->deviceId)->title());
    }
    const Bench* bench = Bench::active();
    ASSERT_TRUE(bench);
    const QString jobId = bench->jobId;
    EXPECT_TRUE(isOpen(store->job(jobId)->status)) << "its phone has left";
    EXPECT_TRUE(shows(bench->name())) << "whose phone it is";
    const qsizetype before = store->job(jobId)->readings.size();
    drive::press(window, Qt::Key_4);
    drive::press(window, Qt::Key_Return);
    EXPECT_EQ(store->job(jobId)->readings.size(), before + 1);
}

TEST_F(InterruptedShop, nothingOfOneCustomerReachesTheNext) {
    static unsigned seed = qEnvironmentVariableIsSet("HAND") ? qgetenv("HAND").toUInt() : 1;
    m_random.seed(seed++);
    for (int i = 0; i < 80 && !HasFailure(); ++i) {
        const int what = below(10);
        what < 4 ? interrupt() : what < 8 ? sell() : what < 9 ? pay() : measure();
        if (HasFailure()) ADD_FAILURE() << "HAND=" << seed - 1 << ": " << happened.join(", ").toStdString();
    }
    EXPECT_FALSE(store->sales().isEmpty());
}

}  // namespace
