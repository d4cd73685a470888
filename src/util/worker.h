#pragma once
#include <QCoreApplication>
#include <QCoroFuture>
#include <QCoroTask>
#include <QThreadPool>
#include <QUnhandledException>
#include <QtConcurrentRun>
#include <algorithm>

/// At most so many threads of one's own. The program waits at its end for what they have begun.
inline QThreadPool* newThreads(int most) {
    auto* threads = new QThreadPool(QCoreApplication::instance());
    threads->setMaxThreadCount(most);
    return threads;
}

/// For what computes or waits for the disk. Qt's own threads must stay free: it paints with them, and the window
/// stands still until it gets one.
inline QThreadPool* workers() {
    static QThreadPool* const threads = newThreads(std::max(4, QThread::idealThreadCount()));
    return threads;
}

/// Runs `work` on another thread and waits for it without stopping this one. An error
/// arrives as it was thrown; QtConcurrent alone would hide it in an exception of its own.
template <class Work>
QCoro::Task<std::invoke_result_t<Work>> onWorker(Work work, QThreadPool* threads = workers()) {
    try {
        co_return co_await QtConcurrent::run(threads, std::move(work));
    } catch (const QUnhandledException& hidden) {
        std::rethrow_exception(hidden.exception());
    }
}
