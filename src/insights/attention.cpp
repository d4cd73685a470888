#include "insights/attention.h"

#include <QSet>

#include "insights/message_templates.h"
#include "insights/today_jobs.h"

QList<const Job*> unpaidInvoices(const AppStore& store) {
    QSet<QString> known;
    QList<const Job*> invoices = store.jobsWithUnpaidInvoice();
    invoices.removeIf([&](const Job* job) {
        const bool isOther = known.contains(job->invoiceNumber);
        known << job->invoiceNumber;
        return isOther;
    });
    return invoices;
}

QList<const Job*> overdueInvoices(const AppStore& store, DateTime now) {
    QList<const Job*> invoices = unpaidInvoices(store);
    invoices.removeIf([&](const Job* job) { return !store.isOverdue(*job, now); });
    return invoices;
}

Attention attentionIn(const AppStore& store, DateTime now) {
    Attention all{.overdue = int(overdueInvoices(store, now).size()), .lowStock = int(store.itemsToOrder().size())};
    for (const Job* job : store.currentJobs()) {
        const bool late = job->isLate(now);
        all.open += isOpen(job->status);
        all.late += late;
        all.daysLate += late && *job->promisedAt < now.startOfDay();
        all.quotes += job->waitsForCustomer();
        all.ready += job->status == JobStatus::ready;
        all.owedBack += keepsMoney(*job, store);
        all.untold += untold(*job, store).has_value();
    }
    return all;
}

bool needsAttention(const Job& job, const AppStore& store, DateTime now) {
    return job.isLate(now) || job.daysWaiting(now) >= LongWait ||
           (job.waitsForCustomer() && job.quoteExpired(store.settings(), now)) || store.isOverdue(job, now) ||
           keepsMoney(job, store) || untold(job, store);
}
