#pragma once
#include <QCoroFuture>
#include <QCoroTask>
#include <QUnhandledException>
#include <QtConcurrentRun>

/// Runs `work` on another thread and waits for it without stopping this one. An error
/// arrives as it was thrown; QtConcurrent alone would hide it in an exception of its own.
template <class Work>
QCoro::Task<std::invoke_result_t<Work>> onWorker(Work work) {
    try {
        co_return co_await QtConcurrent::run(std::move(work));
    } catch (const QUnhandledException& hidden) {
        std::rethrow_exception(hidden.exception());
    }
}
