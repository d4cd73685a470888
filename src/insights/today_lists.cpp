#include <algorithm>

#include "insights/today_jobs.h"
#include "l10n/l10n.h"
#include "models/money.h"
#include "models/record_lists.h"

namespace {

constexpr int ShownBenches = 4;
constexpr int ShownActivity = 5;

ReadyTone toneOf(int days, double due) {
    if (days >= LongWait) return ReadyTone::long_;
    return isOwed(due) ? ReadyTone::due : ReadyTone::paid;
}

BenchAction nextAction(const Job& job) {
    if (job.technician.trimmed().isEmpty()) return BenchAction::take;
    if (job.status == JobStatus::diagnosing && job.hasQuote() && !job.isAgreed()) return BenchAction::sendQuote;
    return awaitsReady(job) ? BenchAction::markReady : BenchAction::open;
}

QList<BenchJob> benchJobs(const TodayJobs& jobs, const QList<const Job*>& list) {
    QList<BenchJob> cards;
    for (const Job* job : list) cards << benchJob(jobs, *job);
    return cards;
}

/// How the day list speaks of a job's customer.
QString firstName(const TodayJobs& jobs, const Job& job) {
    const Customer* customer = jobs.store.customer(job.customerId);
    return customer ? customer->firstName() : tr("Unknown customer");
}

}  // namespace

QList<ReadyTile> readyTiles(const TodayJobs& jobs) {
    QList<ReadyTile> tiles;
    for (const Job* job : jobs.ready) {
        const int days = job->daysWaiting(jobs.now);
        const double due = std::max(0.0, jobs.store.balance(*job));
        tiles << ReadyTile{job, jobs.customerName(*job), jobs.deviceTitle(*job), days, due, toneOf(days, due)};
    }
    return tiles;
}

BenchJob benchJob(const TodayJobs& jobs, const Job& job) {
    const QString repair = job.repairTitle.trimmed();
    return {&job, jobs.deviceTitle(job), repair.isEmpty() ? job.problem.trimmed() : repair, benchStep(job),
            nextAction(job)};
}

QList<BenchJob> benches(const TodayJobs& jobs) {
    QStringList names;
    QList<const Job*> latest;
    for (const Job* job : jobs.onTheGo) {
        const QString name = job->technician.trimmed();
        if (name.isEmpty() || names.contains(name)) continue;
        names << name;
        latest << job;
        if (latest.size() == ShownBenches) break;
    }
    return benchJobs(jobs, latest);
}

QList<BenchJob> myQueue(const TodayJobs& jobs) {
    return benchJobs(jobs, sortedBy(jobs.mine, [](const Job& job) { return std::pair(!job.promisedAt, job.promisedAt); }));
}

QList<BenchJob> unassigned(const TodayJobs& jobs) {
    QList<const Job*> list = jobs.onTheGo;
    list.removeIf([](const Job* job) { return !job->technician.trimmed().isEmpty(); });
    return benchJobs(jobs, list);
}

QList<CheckItem> dayList(const TodayJobs& jobs) {
    QList<CheckItem> items;
    const auto addJob = [&](const Job* job, DateTime at, const QString& title, bool done) {
        items << CheckItem{at, tr(title, {{"device", jobs.deviceTitle(*job)}, {"name", firstName(jobs, *job)}}),
                           tr("Job {job}", {{"job", job->number}}), done, job};
    };
    for (const Job* job : jobs.promisedToday)
        addJob(job, *job->promisedAt, TL_TEXT("{device} promised to {name}"), job->status >= JobStatus::ready);
    for (const Job* job : jobs.pickupsToday)
        addJob(job, *job->pickupAt, TL_TEXT("{name} collects {device}"), job->status == JobStatus::collected);

    // Nobody else tells of an earlier day's note or delivery.
    const auto isDue = [&](DateTime at, bool done) { return jobs.isToday(at) || (!done && at < jobs.today); };
    for (const PurchaseOrder& order : jobs.store.orders()) {
        if (!order.expectedAt || !isDue(*order.expectedAt, !isOpen(order.status)) || order.status == OrderStatus::cancelled)
            continue;
        int units = 0;
        for (const OrderLine& line : order.lines) units += line.qty;
        const QString supplier = order.supplier.trimmed();
        items << CheckItem{
            *order.expectedAt, tr("Parts delivery"),
            tr("{supplier} · {n} items", {{"supplier", supplier.isEmpty() ? order.number : supplier}, {"n", units}}),
            order.status == OrderStatus::received, &order};
    }
    for (const TodayNote& note : jobs.store.todayNotes())
        if (isDue(note.at, note.done)) items << CheckItem{note.at, note.text, note.by, note.done, &note};
    std::ranges::stable_sort(items, {}, &CheckItem::at);
    return items;
}

QList<const ActivityEntry*> latestActivity(const TodayJobs& jobs) {
    const Records<ActivityEntry>& all = jobs.store.activity();
    const bool reports = jobs.store.can(Permission::reports);
    QList<const ActivityEntry*> latest;
    for (int i = all.size() - 1; i >= 0 && latest.size() < ShownActivity; --i)
        if (reports || all.at(i).user == jobs.me) latest << &all.at(i);
    return latest;
}
