#pragma once
#include "ui/kit/kit.h"

struct CombinedInvoice;

/// One invoice for several jobs of a customer: choosing the jobs, and what was issued.
namespace ui {

/// What the button for it says; empty while the customer has no two jobs that can be billed.
QString combinedInvoiceOffer(const QString& customerId);
/// Lets the user choose among the customer's jobs that can be billed, issues the invoice and shows it.
Task<> showCombinedInvoiceDialog(Caller from, QString customerId);

/// An issued one with what is due of it; `page` is the screen that shows it.
View combinedInvoiceRow(QWidget* page, const CombinedInvoice& invoice);

}  // namespace ui
