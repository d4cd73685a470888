#pragma once
#include <QString>

class AppStore;

/// What was paid too much for a job, such as a large deposit or what was credited since, pays the others of its invoice: it came
/// in for all of them. The job may just have left the invoice.
void shareOut(AppStore& store, const QString& jobId, const QString& invoiceId);
