#pragma once
#include <QCoroTask>
#include <QString>
#include <stdexcept>

#include "messaging/http_client.h"
#include "models/settings.h"

/// Why an SMS did not go out, in the active language, to be shown as it is.
class SmsException : public std::runtime_error {
public:
    explicit SmsException(const QString& message) : std::runtime_error(message.toStdString()), message(message) {}
    QString message;
};

/// Sends one SMS through the shop's provider. Completes when the provider has
/// taken it, or throws an SmsException.
QCoro::Task<> sendSms(AppSettings settings, QString number, QString text);

using SmsRequest = HttpRequest;
SmsRequest smsRequest(const AppSettings& settings, const QString& number, const QString& text);

/// Whether messages of this kind go out by SMS without asking.
bool sendsAutomatically(const AppSettings& settings, MessageKind kind);
