#pragma once
#include <QCoroTask>
#include <QList>
#include <QString>

#include "messaging/service_error.h"
#include "messaging/smtp_client.h"
#include "models/settings.h"

SmtpServer smtpServerFor(const AppSettings& settings);

/// Sends one mail from the shop's own account. Completes when the server has
/// taken it, or throws a ServiceError.
QCoro::Task<> sendShopEmail(AppSettings settings, QString body, QString subject, QString to,
                            QList<EmailAttachment> attachments = {});
