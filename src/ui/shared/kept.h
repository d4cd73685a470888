#pragma once
#include <memory>

namespace ui {

/// What a page worked out of the shop's records, for the next time that it is opened: to read 100,000 of them anew takes
/// longer than a page may. One page at a time has it, which names a type of its own.
template <class T>
class Kept {
public:
    Kept() : m_value(spare() ? std::move(spare()) : std::make_unique<T>()) {}
    ~Kept() { spare() = std::move(m_value); }
    Kept(const Kept&) = delete;
    T* operator->() const { return m_value.get(); }
    T& operator*() const { return *m_value; }

private:
    static std::unique_ptr<T>& spare() {
        static auto* spare = new std::unique_ptr<T>;  // records go with the program
        return *spare;
    }
    std::unique_ptr<T> m_value;
};

}  // namespace ui
