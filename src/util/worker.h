#pragma once
#include <QCoroFuture>
#include <QCoroTask>
#include <QThreadPool>
#include <QtConcurrentRun>
#include <algorithm>
#include <exception>
#include <variant>

/// At most so many threads of one's own. The program waits at its end for what they have begun.
QThreadPool* newThreads(int most);

/// For what computes or waits for the disk. Qt's own threads must stay free: it paints with them, and the window
/// stands still until it gets one.
inline QThreadPool* workers() {
    static QThreadPool* const threads = newThreads(std::max(4, QThread::idealThreadCount()));
    return threads;
}

/// Runs `work` on another thread and waits for it without stopping this one. An error arrives as it was thrown.
template <class Work>
QCoro::Task<std::invoke_result_t<Work>> onWorker(Work work, QThreadPool* threads = workers()) {
    using Result = std::invoke_result_t<Work>;
    using Outcome = std::variant<std::conditional_t<std::is_void_v<Result>, std::monostate, Result>, std::exception_ptr>;
    // Nothing may leave the function that QtConcurrent gets: it wraps errors up, and in the Windows program, which shares
    // its code with plugins built without exceptions, it lets them end the process.
    Outcome outcome = co_await QtConcurrent::run(threads, [work = std::move(work)]() mutable -> Outcome {
        try {
            if constexpr (std::is_void_v<Result>)
                return work(), Outcome();
            else
                return Outcome(std::in_place_index<0>, work());
        } catch (...) {
            return std::current_exception();
        }
    });
    if (const auto* error = std::get_if<std::exception_ptr>(&outcome)) std::rethrow_exception(*error);
    if constexpr (!std::is_void_v<Result>) co_return std::get<0>(std::move(outcome));
}
