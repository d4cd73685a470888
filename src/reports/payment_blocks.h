#pragma once
#include "models/credit_note.h"
#include "models/job_parts.h"
#include "models/settings.h"
#include "reports/page/block.h"

/// What invoices say about money that came in and money that is still to come.
namespace blocks {

/// With its heading; nothing without payments.
page::Block paymentsReceived(const QList<Payment>& payments, const AppSettings& settings);
/// What credit notes took off an invoice, and what the customer got back; with its heading.
page::Block credited(const QList<CreditNote>& notes, const QString& invoiceNumber, const AppSettings& settings);
/// The thanks for a paid invoice, or what is due and when.
page::Block amountBox(bool paid, double balance, DateTime due);
/// Account, link and codes to scan, with its heading; nothing when the shop has none of them. With no
/// amount to pay there is nothing to scan.
page::Block howToPay(const AppSettings& settings, const QString& invoiceNumber, double amount);

}  // namespace blocks
