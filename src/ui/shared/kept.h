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
    T* operator->() const { return m_value.get(); }
    T& operator*() const { return *m_value; }

    /// Has a worker read the shop's records, so that not even the first visit waits for it.
    static Flow readAhead(std::shared_ptr<const ShopData> shop) {
        auto read = std::make_unique<T>();
        co_await onWorker([&] { read->follow(*shop); });
        spare() = std::move(read);
    }

private:
    static std::unique_ptr<T>& spare() {
        static auto* spare = new std::unique_ptr<T>;  // records go with the program
        return *spare;
    }
    std::unique_ptr<T> m_value;
};

}  // namespace ui
