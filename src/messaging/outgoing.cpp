/*
 * Waits until the shared count of outgoing messages is zero or the time is up, looking every 20
 * ms.
 */
#include "messaging/outgoing.h"

#include <QCoroTimer>
#include <QDeadlineTimer>

QCoro::Task<> Outgoing::allSent(std::chrono::seconds atMost) {
    const QDeadlineTimer limit(atMost);
    while (s_count > 0 && !limit.hasExpired()) co_await QCoro::sleepFor(std::chrono::milliseconds(20));
}
