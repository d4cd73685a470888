// What it costs to open and save a large data file, against the JSON parser alone.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <boost/json.hpp>

#include "support/made_up_shop.h"
#include "util/json_writer.h"

namespace {

const QByteArray& file() {
    static const QByteArray text = [] {
        JsonWriter out;
        writeShopData(out, MadeUpShop().build());
        return out.take();
    }();
    return text;
}

size_t memoryInUse() {
    const struct mallinfo2 info = mallinfo2();
    return info.uordblks + info.hblkhd;
}

/// Runs `load` and reports the memory that its result holds, in sizes of the file.
template <class Load>
void measure(benchmark::State& state, Load load) {
    file();
    for (auto _ : state) {
        const size_t before = memoryInUse();
        auto result = load();
        state.PauseTiming();
        state.counters["memory/file"] = double(memoryInUse() - before) / double(file().size());
        state.counters["file MB"] = double(file().size()) / 1e6;
        {
            auto gone = std::move(result);
        }
        state.ResumeTiming();
    }
}

/// At its fastest: one tree in one block of memory, never taken apart.
void parserAlone(benchmark::State& state) {
    measure(state, [] {
        auto memory = std::make_unique<boost::json::monotonic_resource>();
        benchmark::DoNotOptimize(boost::json::parse({file().data(), size_t(file().size())}, memory.get()));
        return memory;
    });
}
BENCHMARK(parserAlone)->Unit(benchmark::kMillisecond);

void openShop(benchmark::State& state) {
    measure(state, [] { return readShopData(file()); });
}
BENCHMARK(openShop)->Unit(benchmark::kMillisecond);

void saveShop(benchmark::State& state) {
    const ShopData shop = readShopData(file());
    for (auto _ : state) {
        JsonWriter out;
        writeShopData(out, shop);
        benchmark::DoNotOptimize(out.take());
    }
}
BENCHMARK(saveShop)->Unit(benchmark::kMillisecond);

/// What a save costs the UI thread.
void snapshot(benchmark::State& state) {
    const ShopData shop = readShopData(file());
    for (auto _ : state) benchmark::DoNotOptimize(ShopData(shop));
}
BENCHMARK(snapshot)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
