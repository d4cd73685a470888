#pragma once
#include <QCoroTask>
#include <QString>

#include "messaging/http_client.h"
#include "messaging/service_error.h"
#include "models/settings.h"

/// Sends one SMS through the shop's provider. Completes when the provider has
/// taken it, or throws a ServiceError.
QCoro::Task<> sendSms(AppSettings settings, QString number, QString text);

/// The request that asks the shop's provider to send it.
HttpRequest smsRequest(const AppSettings& settings, const QString& number, const QString& text);

/// Whether messages of this kind go out by SMS without asking.
bool sendsAutomatically(const AppSettings& settings, MessageKind kind);
