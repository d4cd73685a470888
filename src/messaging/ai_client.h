#pragma once
#include <QCoroTask>
#include <boost/json.hpp>

#include "messaging/service_error.h"
#include "models/settings.h"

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

/// One request with the shop's key and model; the answer's text. Throws ServiceError.
QCoro::Task<QString> aiRequest(AppSettings settings, int maxTokens, QList<AiTurn> turns, QString system);
/// Throws ServiceError when the service doesn't accept the key.
QCoro::Task<> testAiKey(QString key, QString model);
