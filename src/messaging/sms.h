#pragma once
#include <QCoroTask>
#include <QString>

#include "messaging/http_client.h"
#include "messaging/service_error.h"
#include "models/settings.h"

/// Why an SMS did not go out.
class SmsException : public ServiceError {
    using ServiceError::ServiceError;
};

/// Sends one SMS through the shop's provider. Completes when the provider has
/// taken it, or throws an SmsException.
QCoro::Task<> sendSms(AppSettings settings, QString number, QString text);

/// The request that asks the shop's provider to send it.
HttpRequest smsRequest(const AppSettings& settings, const QString& number, const QString& text);

/// Whether messages of this kind go out by SMS without asking.
bool sendsAutomatically(const AppSettings& settings, MessageKind kind);
