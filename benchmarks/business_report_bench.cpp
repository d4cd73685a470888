// The Reports page makes its figures anew on every change of the shop.
#include <benchmark/benchmark.h>

#include "insights/breakdown.h"
#include "insights/monthly_reports.h"
#include "store/app_store.h"
#include "support/made_up_shop.h"

namespace {

/// All of it sold within the period.
const AppStore& busyShop() {
    static AppStore store({}, {});
    // Filled on the first call and shared by all benchmarks of the program. They get it as const,
    // so none can change the figures of the next.
    if (store.jobs().isEmpty()) store.apply(MadeUpShop({.jobs = 20'000, .sales = 30'000}).build());
    return store;
}
const DateTime from = DateTime::local(2000), to = DateTime::local(2100);

/// What a single figure costs: every record looked at, and what was sold of each item added up.
void onePass(benchmark::State& state) {
    // Fetched ahead of the loop, so that making the shop is not part of the first round's time.
    const AppStore& store = busyShop();
    for (auto _ : state) {
        QHash<QString, double> sold;
        double paid = 0;
        // Takes the tax settings from the totals of the whole job or sale, but works out the net
        // of each line by itself: 2 pieces at 10 go in as 20, and the net of that is added to the
        // item's sum. An item not met before starts at 0.
        const auto add = [&](const QList<LineItem>& lines, const Totals& totals) {
            for (const LineItem& line : lines)
                sold[line.itemId] += Totals::of(totals.inclusive, line.qty * line.unitPrice, totals.rate).net;
        };
        for (const Job& job : store.jobs()) {
            add(job.lineItems, job.totals(store.settings()));
            paid += job.paid();
        }
        for (const Sale& sale : store.sales()) {
            add(sale.lines, sale.totals());
            paid += sale.amountPaid(store.settings());
        }
        benchmark::DoNotOptimize(paid);
        benchmark::DoNotOptimize(&sold);
    }
}
BENCHMARK(onePass)->Unit(benchmark::kMicrosecond);

void report(benchmark::State& state) {
    const AppStore& store = busyShop();
    for (auto _ : state) {
        const BusinessReport report = BusinessReport::build(store, from, to);
        benchmark::DoNotOptimize(&report);
    }
}
BENCHMARK(report)->Unit(benchmark::kMicrosecond);

void twelveMonths(benchmark::State& state) {
    const AppStore& store = busyShop();
    const DateTime last = store.jobs().last().createdAt;
    for (auto _ : state) {
        // A new MonthlyReports each round, so nothing that one object might keep shortens the next
        // round.
        const QList<BusinessReport> months = MonthlyReports().of(store, last, 12);
        benchmark::DoNotOptimize(&months);
    }
}
BENCHMARK(twelveMonths)->Unit(benchmark::kMicrosecond);

void breakdownBy(benchmark::State& state) {
    const AppStore& store = busyShop();
    for (auto _ : state) {
        const QList<RankedRow> rows = breakdown(store, from, to, BreakdownBy(state.range(0)));
        benchmark::DoNotOptimize(&rows);
    }
}
// DenseRange includes both ends, and each number is cast back to a BreakdownBy. This counts on
// supplier being the last value and on no gaps before it; a value added after it would not be
// measured.
BENCHMARK(breakdownBy)->DenseRange(0, int(BreakdownBy::supplier))->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
