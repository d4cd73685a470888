#pragma once
#include "util/date_time.h"

class AppStore;
struct AppSettings;
struct Job;

/// How much in the shop waits for somebody.
struct Attention {
    int late = 0;      ///< jobs past the day for which they were promised
    int overdue = 0;   ///< invoices
    int lowStock = 0;  ///< items
    int quotes = 0;    ///< without an answer yet
};
Attention attentionIn(const AppStore& store, DateTime now);

/// Whether the shop has to see to this job: it is late or forgotten, or its customer has to be reminded.
bool needsAttention(const Job& job, const AppSettings& settings, DateTime now);
