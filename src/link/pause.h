#pragma once
#include <QCoroFuture>
#include <QCoroTask>
#include <QPromise>
#include <QTimer>
#include <chrono>
#include <memory>
#include <optional>

#include "util/change_notifier.h"

/// A wait that others can end early. Whoever waits asks afterwards why it ended, and whether its object still lives.
class Pause {
public:
    Pause() {
        m_timer.setSingleShot(true);
        m_timer.callOnTimeout([this] { end(); });
    }
    ~Pause() { end(); }

    QFuture<void> wait(std::optional<std::chrono::milliseconds> longest = {}) {
        end();
        m_over.emplace().start();
        if (longest) m_timer.start(*longest);
        return m_over->future();
    }
    /// Whoever waits has as long again.
    void prolong() {
        if (m_timer.isActive()) m_timer.start();
    }
    void end() {
        m_timer.stop();
        if (auto over = std::exchange(m_over, {})) over->finish();
    }

private:
    QTimer m_timer;
    std::optional<QPromise<void>> m_over;
};

/// For a task that nobody waits for: what it throws is at least logged.
template <class T>
QCoro::Task<> watch(QCoro::Task<T> task) {
    try {
        co_await std::move(task);
    } catch (const std::exception& error) {
        qWarning("shop link: %s", error.what());
    }
}

/// What someone may give up on. All that waits for it ends at once, and finds it cancelled.
class Cancellation : public ChangeNotifier {
public:
    bool isCancelled() const { return m_cancelled; }
    void cancel() {
        if (!std::exchange(m_cancelled, true)) emit changed();
    }

private:
    bool m_cancelled = false;
};
using CancelPtr = std::shared_ptr<Cancellation>;
