// A click on a job of a shop that keeps its jobs for years, until the page's first frame is painted.
#include <benchmark/benchmark.h>

#include <QApplication>

#include "support/made_up_shop.h"
#include "ui/job/job_page.h"
#include "ui/shared/tiles.h"

using namespace ui;

namespace {

/// The list that the job is opened from.
class Shell : public Screen {
    // Takes the last twenty jobs in the store's order, the last one first: with 20,000 jobs, i = 1
    // reads index 19,999 and i = 20 reads 19,980. The store must hold at least twenty, or the
    // index would fall below zero.
    View build() override {
        QList<Job> jobs;
        for (int i = 1; i <= 20; ++i) jobs << store().jobs().at(store().jobs().size() - i);
        return Scroll{Column{{PageHeader{.title = "Jobs"}, each(jobs, [](const Job& job) { return JobTile{job, true}; })}}};
    }
};

void openJobPage(benchmark::State& state, JobTab tab) {
    AppStore shop({}, {});
    shop.apply(MadeUpShop({.jobs = 20'000}).build());
    setStore(&shop);
    const QString jobId = shop.jobs().last().id;
    {
        // The shell lives in a scope of its own, so it is gone before the store is unset and
        // before the shop that it reads from is destroyed.
        Shell shell;
        shell.resize(1280, 800);
        shell.show();
        for (int i = 0; i < 4; ++i) QCoreApplication::processEvents();
        shell.grab();
        for (auto _ : state) {
            // Held until the end of the round, so it outlasts closeAll() below. Closing is
            // untimed, and each round starts again from the bare list.
            const auto page = openJob(&shell, jobId, tab);
            shell.grab();  // paints it all, now
            state.PauseTiming();
            Navigator::of(&shell).closeAll();
            for (int i = 0; i < 4; ++i) QCoreApplication::processEvents();
            state.ResumeTiming();
        }
    }
    setStore(nullptr);
}
BENCHMARK_CAPTURE(openJobPage, overview, JobTab::overview)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(openJobPage, checkIn, JobTab::checkIn)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(openJobPage, diagnose, JobTab::diagnose)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(openJobPage, repair, JobTab::repair)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(openJobPage, money, JobTab::money)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    // Must come before the QApplication, which picks its platform plugin while it is constructed.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    applyTheme(app);
    setAnimated(false);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
