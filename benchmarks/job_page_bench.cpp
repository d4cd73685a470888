// A click on a job of a shop that keeps its jobs for years, until the page's first frame is painted.

#include "frames.h"
#include "support/made_up_shop.h"
#include "ui/job/job_page.h"
#include "ui/shared/tiles.h"

using namespace ui;

namespace {

/// The list that the job is opened from.
class Shell : public Screen {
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
        Shell shell;
        timing::show(shell);
        shell.grab();
        for (auto _ : state) {
            const auto page = openJob(&shell, jobId, tab);
            shell.grab();  // paints it all, now
            state.PauseTiming();
            Navigator::of(&shell).closeAll();
            timing::settle();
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

int main(int argc, char** argv) { return timing::run(argc, argv); }
