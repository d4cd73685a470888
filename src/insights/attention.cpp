#include "insights/attention.h"

#include <QSet>

#include "insights/today_jobs.h"
#include "models/money.h"

double dueOnInvoice(const AppStore& store, const Job& job) {
    const CombinedInvoice* shared = store.combinedInvoiceOf(job);
    return shared ? store.invoiceBalance(*shared) : job.balance(store.settings());
}

QList<const Job*> unpaidInvoices(const AppStore& store) {
    QSet<QString> known;
    QList<const Job*> invoices = store.unpaidJobs();
    invoices.removeIf([&](const Job* job) {
        const bool isOther = known.contains(job->invoiceNumber);
        known << job->invoiceNumber;
        return isOther || !isOwed(dueOnInvoice(store, *job));
    });
    return invoices;
}

QList<const Job*> overdueInvoices(const AppStore& store, DateTime now) {
    QList<const Job*> invoices = unpaidInvoices(store);
    invoices.removeIf([&](const Job* job) { return !isOverdue(store, *job, now); });
    return invoices;
}

bool isOverdue(const AppStore& store, const Job& job, DateTime now) {
    return job.isUnpaid(store.settings()) && job.isOverdue(store.settings(), now) && isOwed(dueOnInvoice(store, job));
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
        all.owedBack += keepsMoney(*job, store.settings());
    }
    return all;
}

bool needsAttention(const Job& job, const AppStore& store, DateTime now) {
    const AppSettings& settings = store.settings();
    return job.isLate(now) || job.daysWaiting(now) >= LongWait || (job.waitsForCustomer() && job.quoteExpired(settings, now)) ||
           isOverdue(store, job, now) || keepsMoney(job, settings);
}
