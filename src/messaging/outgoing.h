#pragma once
#include <QCoroTask>
#include <chrono>

/// A message while it goes out.
class Outgoing {
public:
    Outgoing() { ++s_count; }
    ~Outgoing() { --s_count; }
    Outgoing(const Outgoing&) = delete;
    Outgoing& operator=(const Outgoing&) = delete;

    /// Until none goes out any more. Who ends the program waits for it, or the customer gets a message that the job
    /// knows nothing of.
    static QCoro::Task<> allSent(std::chrono::seconds atMost);

private:
    static inline int s_count = 0;
};
