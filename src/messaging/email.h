#pragma once
#include <QCoroTask>
#include <QList>
#include <QString>
#include <stdexcept>

#include "messaging/smtp_client.h"
#include "models/settings.h"

/// Why an e-mail did not go out, in the active language, to be shown as it is.
class EmailException : public std::runtime_error {
public:
    explicit EmailException(const QString& message) : std::runtime_error(message.toStdString()), message(message) {}
    QString message;
};

SmtpServer smtpServerFor(const AppSettings& settings);

/// Sends one mail from the shop's own account. Completes when the server has
/// taken it, or throws an EmailException.
QCoro::Task<> sendShopEmail(AppSettings settings, QString body, QString subject, QString to,
                            QList<EmailAttachment> attachments = {});
