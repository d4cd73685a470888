#pragma once
#include "models/job.h"

/// Whether a job can be unpaid.
inline bool isCharged(const Job& job) { return !job.invoiceNumber.isEmpty() || job.awaitsBill(); }
