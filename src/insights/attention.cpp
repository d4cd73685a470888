#include "insights/attention.h"

#include <QSet>

#include "insights/today_jobs.h"

namespace {

bool isOverdue(const Job& job, const AppSettings& settings, DateTime now) {
    return job.status != JobStatus::cancelled && job.isOverdue(settings, now);
}

}  // namespace

Attention attentionIn(const AppStore& store, DateTime now) {
    Attention all{.lowStock = int(store.lowStock().size())};
    QSet<QString> invoices;  // one may be for several jobs
    for (const Job& job : store.jobs()) {
        if (job.isLate(now) && *job.promisedAt < now.startOfDay()) ++all.late;
        if (job.status == JobStatus::awaitingApproval) ++all.quotes;
        if (isOverdue(job, store.settings(), now)) invoices << job.invoiceNumber;
    }
    all.overdue = int(invoices.size());
    return all;
}

bool needsAttention(const Job& job, const AppSettings& settings, DateTime now) {
    return job.isLate(now) || job.daysWaiting(now) >= LongWait ||
           (job.status == JobStatus::awaitingApproval && job.quoteExpired(settings, now)) || isOverdue(job, settings, now);
}
