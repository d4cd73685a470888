// What a change costs the UI thread while the shop is saved, against one full encoding.
#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>
#include <QThread>

#include "support/await.h"
#include "support/made_up_shop.h"
#include "util/json_writer.h"

#include "store/app_store.h"

namespace {

ShopSize sizeOf(int jobs) {
    const ShopSize full;
    const auto part = [&](int n) { return int(qint64(n) * jobs / full.jobs); };
    return {.jobs = jobs, .customers = part(full.customers), .devices = part(full.devices), .sales = part(full.sales)};
}

void encodeAll(benchmark::State& state) {
    const ShopData shop = MadeUpShop(sizeOf(int(state.range(0)))).build();
    for (auto _ : state) {
        JsonWriter json;
        writeShopData(json, shop);
        const QByteArray text = json.take();
        state.counters["MB"] = double(text.size()) / 1e6;
    }
}
BENCHMARK(encodeAll)->Arg(2'000)->Arg(20'000)->Unit(benchmark::kMillisecond);

/// A change, the save that it starts, and changes while that runs. Reports what the UI
/// thread spent on all of it, and the longest stretch without a turn of the event loop.
void changeAndSave(benchmark::State& state) {
    const QTemporaryDir folder;
    const auto store = await(AppStore::openIn(folder.path()));
    store->apply(MadeUpShop(sizeOf(int(state.range(0)))).build());

    double longest = 0, all = 0;
    const auto onUiThread = [&](auto work) {
        QElapsedTimer timer;
        timer.start();
        work();
        const double ms = double(timer.nsecsElapsed()) / 1e6;
        longest = std::max(longest, ms);
        all += ms;
    };
    const auto changeJob = [&](qint64 i) {
        store->editJob("job" + QString::number(i % state.range(0)), [](Job& job) { job.findings += 'a'; });
    };

    qint64 i = 0;
    for (auto _ : state) {
        std::optional<QCoro::Task<bool>> saved;
        onUiThread([&] {
            changeJob(++i);
            saved = store->flush();
        });
        onUiThread([&] { changeJob(++i); });
        while (!saved->isReady()) {
            QThread::msleep(1);
            onUiThread([] { QCoreApplication::processEvents(); });
        }
    }
    state.counters["longest ms"] = longest;
    state.counters["UI ms a save"] = all / double(state.iterations());
}
BENCHMARK(changeAndSave)->Arg(2'000)->Arg(20'000)->Unit(benchmark::kMillisecond)->Iterations(20);

}  // namespace

int main(int argc, char** argv) {
    QCoreApplication app(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
