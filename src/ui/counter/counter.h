#pragma once
#include "ui/kit/kit.h"

/// What the parts of the counter use of each other. Other areas reach it through ui/pages.h.
namespace ui {

Task<> shareSaleReceipt(QWidget* from, QString saleId);
/// Tells that a sale is paid, with the change to give and the receipt.
Task<> showSaleDone(QWidget* from, QString saleId);
Task<> sellGiftCard(QWidget* from);
/// Counts the drawer and records what came in; prints the day report.
Task<> closeDay(QWidget* from);
Task<> printDayReport(QWidget* from, QString cashUpId);

}  // namespace ui
