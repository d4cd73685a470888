// The Today model is made anew on every change of a shop that keeps its jobs for years.
#include <benchmark/benchmark.h>

#include "store/app_store.h"
#include "insights/today.h"
#include "support/made_up_shop.h"

namespace {

void today(benchmark::State& state) {
    AppStore store({}, {});
    store.apply(MadeUpShop({.jobs = int(state.range(0))}).build());
    // The made-up shop ends about here; a later moment would leave it without recent work.
    const DateTime now = store.jobs().last().createdAt + days(1);
    for (auto _ : state) {
        const TodayModel model = buildToday(store, "Mia", now, TodayView::owner);
        benchmark::DoNotOptimize(&model);
    }
}
BENCHMARK(today)->Arg(1'000)->Arg(20'000)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
