#pragma once
#include <QCoreApplication>
#include <QCoroTask>
#include <optional>

namespace awaiting {

template <class T>
struct Outcome {
    std::optional<std::conditional_t<std::is_void_v<T>, bool, T>> value;
    std::exception_ptr error;
};

template <class T>
QCoro::Task<> settle(QCoro::Task<T> task, Outcome<T>& outcome) {
    try {
        if constexpr (std::is_void_v<T>) {
            co_await task;
            outcome.value = true;
        } else {
            outcome.value = co_await task;
        }
    } catch (...) {
        outcome.error = std::current_exception();
    }
}

}  // namespace awaiting

/// Runs the event loop until a task has ended; gives its result or throws its
/// error (QCoro::waitFor would wait for ever then).
template <class T>
T await(QCoro::Task<T> task) {
    awaiting::Outcome<T> outcome;
    const auto settled = awaiting::settle(std::move(task), outcome);
    while (!outcome.value && !outcome.error) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    if (outcome.error) std::rethrow_exception(outcome.error);
    if constexpr (!std::is_void_v<T>) return std::move(*outcome.value);
}
