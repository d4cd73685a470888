#pragma once
#include "models/job.h"

/// Whether a job can be unpaid: it was billed, or handed over for nothing and has had a price since.
inline bool isCharged(const Job& job) { return !job.invoiceNumber.isEmpty() || job.pricedAt; }
