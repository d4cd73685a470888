#pragma once
#include "ui/kit/kit.h"

/// What the parts of the counter use of each other. Other areas reach it through ui/pages.h.
namespace ui {

Task<> shareSaleReceipt(Caller from, QString saleId);
/// Tells that a sale is paid, with the change to give and the receipt.
Task<> showSaleDone(Caller from, QString saleId);
Task<> sellGiftCard(Caller from);
Task<> reprintGiftCard(Caller from);  ///< that somebody lost
/// Counts the drawer and records what came in; prints the day report. False when the day stays open.
Task<bool> closeDay(Caller from);
Task<> printDayReport(Caller from, QString cashUpId);

}  // namespace ui
