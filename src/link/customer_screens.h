#pragma once
#include <QCoroTask>

#include "link/web_request.h"

class AppStore;

/// The most bytes that a form may send; the server refuses larger ones.
constexpr qint64 kMostFormBytes = 16'384;

/// Answers what browsers ask below "/d/": the customer screens. An error closes the connection without an answer.
QCoro::Task<WebAnswer> answerCustomerScreen(AppStore& store, WebRequest request);
