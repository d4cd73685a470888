#pragma once
#include <memory>

#include "models/data_file.h"
#include "ui/kit/action.h"
#include "util/worker.h"

namespace ui {

/// What a page worked out of the shop's records, for the next time that it is opened: to read 100,000 of them anew takes
/// longer than a page may. One page at a time has it, which names a type of its own and lets it follow() the shop.
template <class T>
class Kept {
public:
    Kept() : m_value(spare() ? std::move(spare()) : std::make_unique<T>()) {}
    ~Kept() { spare() = std::move(m_value); }
    Kept(const Kept&) = delete;
    T* operator->() const { return &value(); }
    T& operator*() const { return value(); }

    /// Has a worker read a shop's records, so that not even the first visit waits for it. What it returns puts that to use, also
    /// by a page that is open.
    static Task<std::function<void()>> readAhead(std::shared_ptr<const ShopData> shop) {
        const auto read = std::make_shared<std::unique_ptr<T>>(std::make_unique<T>());
        co_await onWorker([&] { (*read)->follow(*shop); });
        co_return [read] { spare() = std::move(*read); };
    }

private:
    static std::unique_ptr<T>& spare() {
        static auto* spare = new std::unique_ptr<T>;  // records go with the program
        return *spare;
    }
    T& value() const {
        if (spare()) m_value = std::move(spare());  // it knows more
        return *m_value;
    }
    mutable std::unique_ptr<T> m_value;
};

}  // namespace ui
