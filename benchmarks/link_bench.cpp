// What the shop network costs the UI thread of a shop with 20,000 jobs.
#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QTemporaryDir>

#include "link/main_sync.h"
#include "link/member_sync.h"
#include "support/await.h"
#include "support/made_up_shop.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace {

/// A shop whose main computer has published everything.
struct Shop {
    // Runs after all members below are made. The first find() takes in the whole shop, and
    // publishing that leaves nothing open, so that a benchmark's own edit is the only change to be
    // found later.
    Shop() {
        store->apply(MadeUpShop().build());
        store->changed();
        await(store->flush());
        sync.publish(sync.find(DateTime::now()));
    }
    // The order of the members counts: the store is opened in this folder, and the sync refers to
    // the store, the journal and the numbers. They are made from top to bottom and destroyed the
    // other way round, so the sync goes first and the folder last.
    QTemporaryDir folder;
    std::unique_ptr<AppStore> store = await(AppStore::openIn(folder.path()));
    Journal journal{DateTime::now()};
    NumberMap numbers;
    MainSync sync{*store, journal, numbers, "main", {}};
};

void findOneEditOnMain(benchmark::State& state) {
    Shop shop;
    for (qint64 i = 0; auto _ : state) {
        state.PauseTiming();
        // Goes through the jobs in turn, from job1 to job19999 and then job0. Adding a letter
        // makes the record differ each time, even when the same job comes round again.
        shop.store->editJob("job" + QString::number(++i % 20'000), [](Job& job) { job.findings += 'a'; });
        state.ResumeTiming();
        const auto found = shop.sync.find(DateTime::now());
        if (found.changes.size() != 1) state.SkipWithError("one change was expected");
        // Part of the measured time, and needed: an edit left unpublished would turn up again
        // beside the next one and fail the check for a single change.
        shop.sync.publish(found);
    }
}
BENCHMARK(findOneEditOnMain)->Unit(benchmark::kMillisecond);

void findOneEditOnMember(benchmark::State& state) {
    Shop shop;
    MemberSync member(*shop.store, "member");
    for (qint64 i = 0; auto _ : state) {
        state.PauseTiming();
        shop.store->editJob("job" + QString::number(++i % 20'000), [](Job& job) { job.findings += 'a'; });
        state.ResumeTiming();
        const auto changes = member.push();
        if (changes.size() != 1) state.SkipWithError("one change was expected");
        state.PauseTiming();
        // Hands the name of the pushed change back with no incoming changes, so that the next push
        // holds only its own edit. The clock is stopped, as only finding the edit is of interest.
        member.receive({}, {changes.first().name()});
        state.ResumeTiming();
    }
}
BENCHMARK(findOneEditOnMember)->Unit(benchmark::kMillisecond);

void receiveOneEdit(benchmark::State& state) {
    Shop shop;
    MemberSync member(*shop.store, "member");
    for (qint64 i = 0; auto _ : state) {
        state.PauseTiming();
        // Works on a copy, so the store still has the old record when the change arrives. The
        // findings become the round's number, so the incoming record always differs, and seq rises
        // with each change.
        Job job = shop.store->jobs().at(int(++i % 20'000));
        job.findings = QString::number(i);
        JsonWriter text;
        toJson(text, job);
        const RecordChange change{.key = {"jobs", job.id}, .json = text.take(), .at = DateTime::now(), .seq = i};
        state.ResumeTiming();
        member.receive({change});
    }
}
BENCHMARK(receiveOneEdit)->Unit(benchmark::kMillisecond);

/// On a worker.
void compareWithJournal(benchmark::State& state) {
    Shop shop;
    for (auto _ : state) benchmark::DoNotOptimize(recordsIn(shop.journal, shop.store->data()));
}
BENCHMARK(compareWithJournal)->Unit(benchmark::kMillisecond);

/// From the main computer's records to the new member's, without the way between.
void join(benchmark::State& state) {
    Shop shop;
    const QTemporaryDir folder;
    // A second store in a folder of its own, which starts without the main computer's records.
    // Only the first round fills it from nothing; later ones resume over the records of the round
    // before.
    const auto joined = await(AppStore::openIn(folder.path()));
    MemberSync member(*joined, "member");
    for (auto _ : state) {
        JsonWriter out;
        writeSnapshot(out, shop.store->data());
        const QByteArray text = out.take();
        state.counters["MB"] = double(text.size()) / 1e6;
        // The parser gets a view of the text, not a copy, so the text has to live until the
        // snapshot is read.
        member.resumeWith(readSnapshot(parseJson(std::string_view(text)).as_object()), 1, {});
    }
}
BENCHMARK(join)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QCoreApplication app(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
