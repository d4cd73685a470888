#pragma once
#include "models/job.h"
#include "models/settings.h"
#include "reports/page/document.h"

/// What invoices say about money that came in and money that is still to come.
namespace blocks {

/// The payments, and below them what went back for earlier invoices of the same work, which these credit notes
/// withdrew; with its heading.
page::Block paymentsReceived(const QList<Payment>& payments, const QList<CreditNote>& earlier, const AppSettings& settings);
/// What credit notes took off the invoice, and what the customer got back; with its heading.
page::Block credited(const QList<CreditNote>& notes, const AppSettings& settings);
/// The thanks for a paid invoice, what is due and when, or what was paid too much.
page::Block amountBox(bool paid, double balance, DateTime due);
/// When the work was done, where that isn't the day of the invoice; else empty.
QString workDone(const Job& job, DateTime invoiceDate);

/// Account and link with their heading, and the codes to scan for them. What the shop lacks is nothing.
struct WaysToPay {
    page::Block texts, codes;
};
/// With no amount to pay there is nothing to scan.
WaysToPay waysToPay(const AppSettings& settings, const QString& invoiceNumber, double amount);

/// How to pay, warranty and terms, and beside them `signature` and the code that asks for a review.
page::Block invoiceEnd(const AppSettings& settings, const WaysToPay& ways, std::optional<int> warrantyDays,
                       const page::Block& signature, bool asksForReview);
/// A document that asks for a review, unless that alone would take another sheet.
page::Document askingForReview(const std::function<page::Document(bool asks)>& make);

}  // namespace blocks
