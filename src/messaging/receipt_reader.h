#pragma once
#include <optional>

#include "messaging/ai_client.h"
#include "models/job_parts.h"

/// What was read off a supplier's receipt; any of it may be missing.
struct ReceiptScan {
    QString supplier, reference;
    std::optional<DateTime> date;
    QString currency;
    std::optional<double> total, taxAmount, taxRate;
    std::optional<bool> amountsIncludeTax;
    std::optional<ExpenseCategory> category;
    QList<LineItem> lines;

    std::optional<double> effectiveTaxRate() const;
};
/// Has the assistant read a picture or a PDF. Throws ServiceError.
QCoro::Task<ReceiptScan> readReceipt(AppSettings settings, QByteArray bytes, QString mimeType, bool isPdf);
/// Reads the assistant's answer; none when it holds no receipt.
std::optional<ReceiptScan> parseReceiptJson(const QString& text);
