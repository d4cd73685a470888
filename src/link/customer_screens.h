#pragma once
#include <QCoroTask>

#include "link/web_request.h"
#include "models/job_parts.h"

class AppStore;

/// The most bytes that a form may have. Somewhat larger ones are read too, to say so; the server refuses what is longer yet.
constexpr qint64 kMostFormBytes = 32'768, kMostBytesToRead = 4 * kMostFormBytes;

/// The basket that the counter of this computer rings up, for the counter screen.
struct CounterBasket {
    QList<LineItem> lines;
    double total = 0;
};
/// Shown until the next call; none when there is no basket.
void showOnCounterScreen(std::optional<CounterBasket> basket);

/// Answers what browsers ask below "/d/": the pickup board, the counter screen and the customers' own check-in. Only who
/// knows the shop's display token gets anything but 404. An error closes the connection without an answer.
QCoro::Task<WebAnswer> answerCustomerScreen(AppStore& store, WebRequest request);
