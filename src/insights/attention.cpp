#include "insights/attention.h"

#include <QSet>

#include "insights/today_jobs.h"
#include "models/money.h"

namespace {

bool isOverdue(const Job& job, const AppSettings& settings, DateTime now) {
    return job.status != JobStatus::cancelled && job.isOverdue(settings, now);
}

}  // namespace

Attention attentionIn(const AppStore& store, DateTime now) {
    Attention all{.lowStock = int(store.itemsToOrder().size())};
    QSet<QString> overdue;  // one invoice may be for several jobs
    for (const Job* job : store.currentJobs()) {
        const bool late = job->isLate(now);
        all.open += isOpen(job->status);
        all.late += late;
        all.daysLate += late && *job->promisedAt < now.startOfDay();
        all.quotes += job->waitsForCustomer();
        all.ready += job->status == JobStatus::ready;
        all.owedBack += keepsMoney(*job, store.settings());
        if (isOverdue(*job, store.settings(), now) && isOwed(dueOnInvoice(store, *job))) overdue << job->invoiceNumber;
    }
    all.overdue = int(overdue.size());
    return all;
}

bool needsAttention(const Job& job, const AppSettings& settings, DateTime now) {
    return job.isLate(now) || job.daysWaiting(now) >= LongWait || (job.waitsForCustomer() && job.quoteExpired(settings, now)) ||
           isOverdue(job, settings, now) || keepsMoney(job, settings);
}
