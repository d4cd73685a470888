// A shop of 60 jobs a day after one, two and three years: what it costs to start the program, to save a letter, to type,
// to open a page, to change a job while a page is in sight, and to work through a day.
#include <malloc.h>

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

#include "exchange/spreadsheets.h"
#include "frames.h"
#include "support/await.h"
#include "support/made_up_shop.h"
#include "ui/frame/root.h"
#include "ui/pages.h"
#include "ui/shared/shop.h"

using namespace ui;

namespace {

double usedMegabytes() {
    const struct mallinfo2 info = mallinfo2();
    return double(info.uordblks + info.hblkhd) / 1e6;
}

/// The shop's file as its program left it, on the evening of its last day.
class Shop {
public:
    explicit Shop(int years) : years(years) {
        setClock([] { return DateTime::fromMicros(QDateTime::currentMSecsSinceEpoch() * 1000) + s_ahead; });
        ShopData data = MadeUpShop(ShopSize::after(years)).build();
        data.settings.timeClock = true;
        for (int i = 0; i < data.jobs.size(); i += 20) data.jobs.editAt(i).customerId = busiestCustomer;
        s_ahead = s_ahead + (data.jobs.last().createdAt + std::chrono::hours(2) - DateTime::now());
        open();
        store->apply(std::move(data));
        store->changed();
        await(store->close());
        store.reset();
    }
    void open() { store = await(AppStore::openIn(m_folder.path())); }
    static void wait(DateTime::Duration time) { s_ahead += time; }

    static inline const QString busiestCustomer = "customer0";
    const int years;
    std::unique_ptr<AppStore> store;

private:
    static inline DateTime::Duration s_ahead{};
    const QTemporaryDir m_folder;
};

/// Only one at a time: they are large.
Shop& shopAfter(const benchmark::State& state) {
    static std::unique_ptr<Shop> shop;
    if (const int years = int(state.range(0)); !shop || shop->years != years) {
        shop.reset();
        shop = std::make_unique<Shop>(years);
    }
    return *shop;
}

void start(benchmark::State& state) {
    Shop& shop = shopAfter(state);
    for (auto _ : state) {
        state.PauseTiming();
        if (shop.store) await(shop.store->close());
        shop.store.reset();
        const double before = usedMegabytes();
        state.ResumeTiming();
        shop.open();
        QElapsedTimer reading;
        reading.start();
        setStore(shop.store.get());
        await(readAhead());
        setStore(nullptr);
        state.counters["ms to read ahead"] = double(reading.elapsed());
        state.counters["MB of memory"] = usedMegabytes() - before;
    }
    state.counters["MB of file"] = double(QFileInfo(shop.store->dataPath()).size()) / 1e6;
}

void save(benchmark::State& state) {
    Shop& shop = shopAfter(state);
    if (!shop.store) shop.open();
    const double before = usedMegabytes();
    for (auto _ : state) {
        shop.store->editJob(shop.store->jobs().last().id, [](Job& job) { job.findings += 'a'; });
        await(shop.store->flush());
    }
    state.counters["MB more memory"] = usedMegabytes() - before;
}

/// The program's window with this page in sight.
template <class Change>
void inSight(benchmark::State& state, Destination page, Change change) {
    Shop& shop = shopAfter(state);
    if (!shop.store) shop.open();
    setStore(shop.store.get());
    await(readAhead());
    {
        Root window;
        timing::show(window);
        QTest::qWait(1000);
        shellGoTo().set(page);
        timing::settle();
        change(window);
        Navigator::of(&window).closeAll();
        timing::settle();
    }
    setStore(nullptr);
    await(shop.store->flush());
}

void act(benchmark::State& state, Destination page, void (*step)(Root&)) {
    inSight(state, page, [&](Root& window) {
        for (auto _ : state) {
            step(window);
            timing::settle();
        }
    });
}
const QString& lastJob() { return store().jobs().last().id; }
void edit(Root&) {
    store().editJob(lastJob(), [](Job& job) { job.findings += 'a'; });
}
void sell(Root&) {
    store().createSale({{.description = "Battery", .qty = 1, .unitPrice = 35, .itemId = "item1"}}, "Cash");
}
void checkIn(Root&) {
    const Customer customer{.name = "Anna Holm", .phone = "+45 12 34 56 78"};
    store().checkIn(customer, {.customerId = customer.id, .brand = "Sony", .model = "Pro", .serial = newId()}, {});
}
void collect(Root&) {
    const QString job = lastJob();
    store().setStatus(job, JobStatus::ready);
    store().setStatus(job, JobStatus::collected);
}
const Job& lastOpenJob() {
    for (int i = store().jobs().size() - 1;; --i)
        if (const Job& job = store().jobs().at(i); job.payments.isEmpty() && !job.photos.isEmpty()) return job;
}
void removePhoto(Root&) {
    const Job& job = lastOpenJob();
    store().removePhoto(job.id, job.photos.last().file);
}
void deleteJob(Root&) {
    if (!store().deleteJob(lastOpenJob().id)) qFatal("the books need this job");
}
void closeDay(Root&) { store().closeDay(DateTime::now(), {}, {}); }
void midnight(Root& window) {
    Shop::wait(days(1));
    for (QTimer* timer : window.findChildren<QTimer*>())
        if (timer->intervalAsDuration() == std::chrono::minutes(1)) QMetaObject::invokeMethod(timer, "timeout");
}

/// From the click to the page or dialog that it opens.
void open(benchmark::State& state, Task<> (*show)(Caller)) {
    inSight(state, Destination::jobs, [&](Root& window) {
        for (auto _ : state) {
            const Task<> shown = show(&window);
            timing::settle();
            state.PauseTiming();
            Navigator::of(&window).closeAll();
            timing::settle();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);  // as the program's event loop does
            state.ResumeTiming();
        }
    });
}
Task<> openLastJob(Caller from) { return openJob(from, lastJob()); }
Task<> openBusiestCustomer(Caller from) { return openCustomer(from, Shop::busiestCustomer); }
Task<> openCheckIn(Caller from) { return startNewJob(from); }
Task<> openSearch(Caller from) { return showGlobalSearch(from); }

void go(benchmark::State& state, Destination page) {
    inSight(state, Destination::bench, [&](Root&) {
        for (auto _ : state) {
            shellGoTo().set(page);
            timing::settle();
            state.PauseTiming();
            shellGoTo().set(Destination::bench);
            timing::settle();
            state.ResumeTiming();
        }
    });
}

/// Types a word letter by letter and takes it back, over and over.
template <class Field>
void type(benchmark::State& state, QWidget& window) {
    const QString word = "holm 45";
    const auto fields = window.findChildren<Field*>();
    const auto field = std::ranges::find_if(fields, &QWidget::isVisible);
    if (field == fields.end()) return state.SkipWithError("no field");
    for (int round = 0; auto _ : state) {
        const qsizetype step = round++ % (2 * word.size());
        step < word.size() ? QTest::keyClicks(*field, word.mid(step, 1)) : QTest::keyClick(*field, Qt::Key_Backspace);
        timing::settle();
    }
}
void search(benchmark::State& state, Destination page) {
    inSight(state, page, [&](Root& window) { type<QLineEdit>(state, window); });
}
void searchAll(benchmark::State& state) {
    inSight(state, Destination::bench, [&](Root& window) {
        const Task<> search = showGlobalSearch(&window);
        timing::settle();
        type<QLineEdit>(state, window);
    });
}
void writeFindings(benchmark::State& state) {
    inSight(state, Destination::today, [&](Root& window) {
        const Task<> job = openJob(&window, lastJob(), JobTab::diagnose);
        timing::settle();
        type<QPlainTextEdit>(state, window);
    });
}

/// How long the window stands still at most while a worker writes all spreadsheets.
void exportAll(benchmark::State& state) {
    inSight(state, Destination::jobs, [&](Root&) {
        const QTemporaryDir folder;
        for (auto _ : state) {
            double longest = 0;
            QElapsedTimer sinceBeat;
            QTimer beat;
            beat.setTimerType(Qt::PreciseTimer);
            beat.callOnTimeout([&] { longest = std::max(longest, double(sinceBeat.nsecsElapsed()) / 1e9), sinceBeat.start(); });
            sinceBeat.start();
            beat.start(1);
            await(writeSpreadsheets(store(), folder.path()));
            state.SetIterationTime(longest);
        }
    });
}

void registerAll() {
    constexpr std::pair<const char*, Destination> pages[] = {
        {"today", Destination::today},         {"jobs", Destination::jobs},       {"customers", Destination::customers},
        {"devices", Destination::devices},     {"counter", Destination::counter}, {"purchases", Destination::purchases},
        {"priceList", Destination::priceList}, {"reports", Destination::reports}, {"bench", Destination::bench}};
    for (int years = 1; years <= 3; ++years) {
        const auto add = [years](const std::string& name, auto measure) {
            benchmark::RegisterBenchmark(name.c_str(), measure)->Arg(years)->Unit(benchmark::kMillisecond);
        };
        add("start", start);
        add("save", save);
        for (const auto& [name, page] : pages) add(std::string("edit, in sight: ") + name, [page](auto& s) { act(s, page, edit); });
        for (const auto& [name, page] : pages) add(std::string("go to ") + name, [page](auto& s) { go(s, page); });
        for (const auto& [name, page] : pages)
            if (page == Destination::jobs || page == Destination::customers || page == Destination::devices)
                add(std::string("letter in search: ") + name, [page](auto& s) { search(s, page); });
        add("letter in search: all", searchAll);
        add("letter in a job's findings", writeFindings);
        add("open: job", [](auto& s) { open(s, openLastJob); });
        add("open: customer of many jobs", [](auto& s) { open(s, openBusiestCustomer); });
        add("open: check-in", [](auto& s) { open(s, openCheckIn); });
        add("open: search", [](auto& s) { open(s, openSearch); });
        add("sale", [](auto& s) { act(s, Destination::counter, sell); });
        add("check-in", [](auto& s) { act(s, Destination::jobs, checkIn); });
        add("repair ready and collected", [](auto& s) { act(s, Destination::jobs, collect); });
        add("photo removed", [](auto& s) { act(s, Destination::jobs, removePhoto); });
        add("job deleted", [](auto& s) { act(s, Destination::jobs, deleteJob); });
        benchmark::RegisterBenchmark("longest wait while spreadsheets are written", exportAll)
            ->Arg(years)
            ->UseManualTime()
            ->Unit(benchmark::kMillisecond);
        add("close of day", [](auto& s) { act(s, Destination::counter, closeDay); });
        add("midnight", [](auto& s) { act(s, Destination::today, midnight); });
    }
}

}  // namespace

int main(int argc, char** argv) {
    registerAll();
    return timing::run(argc, argv);
}
