// The Today page is made anew on every change of a shop that keeps its jobs for years.

#include "frames.h"
#include "insights/today.h"
#include "support/made_up_shop.h"
#include "ui/pages.h"
#include "ui/shared/shop.h"

namespace {

/// The made-up shop ends about here; a later moment would leave it without recent work.
DateTime lastDay;

void useShop(AppStore& store, int jobs) {
    ShopData shop = MadeUpShop({.jobs = jobs}).build();
    shop.settings.monthlyGoal = 50'000;
    store.apply(std::move(shop));
    lastDay = store.jobs().last().createdAt + days(1);
    setClock([] { return lastDay; });
}

void model(benchmark::State& state) {
    AppStore store({}, {});
    useShop(store, int(state.range(0)));
    for (auto _ : state) {
        const TodayModel model = buildToday(store, "Mia", lastDay, TodayView::owner);
        benchmark::DoNotOptimize(&model);
    }
}
BENCHMARK(model)->Arg(1'000)->Arg(20'000)->Unit(benchmark::kMillisecond);

class Window : public ui::Screen {
    ui::View build() override { return ui::todayPage(); }
};

/// From a change to the next frame: built, laid out and painted.
void page(benchmark::State& state) {
    AppStore store({}, {});
    useShop(store, int(state.range(0)));
    ui::setStore(&store);
    Window window;
    timing::frames(state, window, [](Window& window, int) { window.rebuild(); });
}
BENCHMARK(page)->Arg(1'000)->Arg(20'000)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) { return timing::run(argc, argv); }
