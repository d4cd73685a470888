#pragma once
#include <QList>

#include "util/date_time.h"

class AppStore;
struct Job;

/// How much in the shop waits for somebody.
struct Attention {
    int open = 0;       ///< jobs
    int late = 0;       ///< of them, past the moment for which they were promised
    int daysLate = 0;   ///< of these, past the day
    int quotes = 0;     ///< without an answer yet
    int ready = 0;      ///< jobs, to be collected
    int overdue = 0;    ///< invoices
    int owedBack = 0;   ///< closed jobs with money that the customer gets back
    int untold = 0;     ///< customers whom no message reached
    int lowStock = 0;   ///< items to order

    bool operator==(const Attention&) const = default;
};
Attention attentionIn(const AppStore& store, DateTime now);

/// Those that are not paid, the oldest first, each as the first of its jobs that owes something.
QList<const Job*> unpaidInvoices(const AppStore& store);
QList<const Job*> overdueInvoices(const AppStore& store, DateTime now);

/// Whether the shop has to see to this job: it is late or forgotten, or its customer has to be reminded.
bool needsAttention(const Job& job, const AppStore& store, DateTime now);
