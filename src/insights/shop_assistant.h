#pragma once
#include <QCoroTask>

class AppStore;

using Exchange = std::pair<QString, QString>;  ///< a question and its answer

/// Answers a question about the shop's figures. Throws ServiceError.
QCoro::Task<QString> askShop(const AppStore& store, QString question, QList<Exchange> history);
/// The shop's figures in plain text, as the assistant gets them.
QString shopSnapshot(const AppStore& store);
