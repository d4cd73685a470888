#include "insights/today_jobs.h"

#include <algorithm>

#include "insights/attention.h"
#include "insights/message_templates.h"
#include "l10n/l10n.h"
#include "models/money.h"
#include "models/record_lists.h"

bool isOnTheGo(const Job& job) { return job.status < JobStatus::ready; }

int benchStep(const Job& job) {
    constexpr int byStep[] = {1, 2, 2, 3, 4, 4};
    return byStep[step(job.status)];
}

bool awaitsReady(const Job& job) { return job.isRepairing() && !job.awaitsAnswer(); }

bool keepsMoney(const Job& job, const AppStore& store) {
    if (isOpen(job.status) || job.payments.isEmpty()) return false;
    return isOwed(store.owedBack(job) - store.settings().cashRounding / 2);  // early versions noted no rounding
}

TodayJobs::TodayJobs(const AppStore& store, const QString& me, DateTime now)
    : store(store), me(me), now(now), today(now.startOfDay()), tomorrow(today.dayAfter(1)) {
    const auto [year, month] = std::pair(today.year(), today.month());
    const DateTime monthStart = DateTime::local(year, month), monthEnd = DateTime::local(year, month + 1);
    const auto thisMonth = [&](std::optional<DateTime> at) { return at && *at >= monthStart && *at < monthEnd; };
    const AppSettings& settings = store.settings();

    qint64 minutesToReady = 0;
    int madeReady = 0;
    for (const Job* current : store.jobsIn(monthStart, monthEnd)) {
        const Job& job = *current;
        if (isOpen(job.status)) {
            ++stages[size_t(step(job.status))];
            if (isOnTheGo(job)) onTheGo << &job;
            if (job.status == JobStatus::ready) ready << &job;
            if (job.waitsForCustomer()) {
                awaitingAnswer << &job;
                if (job.quoteExpired(settings, now)) expiredQuotes << &job;
            }
        }
        const std::optional<DateTime> done = job.doneAt();
        if (thisMonth(done)) {
            ++madeReady;
            minutesToReady += std::chrono::duration_cast<std::chrono::minutes>(*done - job.createdAt).count();
        }
        if (keepsMoney(job, store)) owedBack << &job;
        if (::untold(job, store)) untold << &job;
        if (job.status == JobStatus::cancelled) continue;

        if (isToday(job.promisedAt)) promisedToday << &job;
        if (isToday(job.pickupAt)) pickupsToday << &job;
        if (thisMonth(job.promisedAt) && (done ? *done > *job.promisedAt : job.isLate(now))) ++lateThisMonth;
    }
    if (madeReady > 0) daysToReady = double(minutesToReady) / madeReady / (24 * 60);

    onTheGo = sortedBy(
        onTheGo, [](const Job& job) { return job.updatedAt; }, std::greater());
    std::ranges::copy_if(onTheGo, std::back_inserter(mine), [&](const Job* job) { return isMine(*job); });
    // What nobody fetches must not hide what was finished this week.
    const auto wait = [&](const Job& job) { return std::pair(job.daysWaiting(now) < LongWait, job.daysWaiting(now)); };
    ready = sortedBy(ready, wait, std::greater());
    awaitingAnswer = sortedBy(awaitingAnswer, [](const Job& job) { return job.quoteSentAt.value_or(job.updatedAt); });
    overdue = sortedBy(overdueInvoices(store, now), [](const Job& job) { return *job.dueDate(); });
}

QString TodayJobs::customerName(const Job& job) const {
    const Customer* customer = store.customer(job.customerId);
    return customer ? customer->name : tr("Unknown customer");
}

QString TodayJobs::deviceTitle(const Job& job) const {
    const Device* device = store.device(job.deviceId);
    const QString title = device ? device->title().trimmed() : QString();
    return title.isEmpty() ? tr("Device") : title;
}
