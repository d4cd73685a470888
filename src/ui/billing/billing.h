#pragma once
#include "ui/kit/kit.h"

/// How a job is billed: the parts that the job page shows of it.
/// Payments and the hand-over are reached through ui/pages.h.
namespace ui {

/// Everything about the job's money: quote, invoice, payments, credit notes and hand-over.
/// It scrolls by itself, with the padding of a page.
View moneyTab(const QString& jobId);

/// The European repair information form: its own inputs, and whether it was given.
View repairFormPanel(const QString& jobId);

}  // namespace ui
