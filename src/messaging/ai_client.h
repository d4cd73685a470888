#pragma once
#include <QCoroTask>
#include <boost/json.hpp>
#include <optional>

#include "messaging/service_error.h"
#include "models/job_parts.h"
#include "models/settings.h"

/// The assistant service could not answer.
class AiException : public ServiceError {
    using ServiceError::ServiceError;
};

struct AiModel {
    QString id, label, hint;  ///< the hint is an English source text
};
const QList<AiModel>& aiModels();
/// Whether the shop has a key for the assistant.
bool aiEnabled(const AppSettings& settings);

/// One message of a conversation with the assistant.
struct AiTurn {
    enum Speaker { user, assistant } speaker = user;
    boost::json::value content;  ///< a text or a list of the service's content blocks
};

/// One request with the shop's key and model; the answer's text. Throws AiException.
QCoro::Task<QString> aiRequest(AppSettings settings, int maxTokens, QList<AiTurn> turns, QString system);
/// Throws AiException when the service doesn't accept the key.
QCoro::Task<> testAiKey(QString key, QString model);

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
/// Has the service read a picture or a PDF. Throws AiException.
QCoro::Task<ReceiptScan> readReceipt(AppSettings settings, QByteArray bytes, QString mimeType, bool isPdf);
/// Reads the service's answer; none when it holds no receipt.
std::optional<ReceiptScan> parseReceiptJson(const QString& text);
