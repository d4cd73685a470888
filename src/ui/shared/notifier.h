#pragma once
#include "util/change_notifier.h"

namespace ui {

/// A value that several screens share. Listeners hear of each change at once.
template <class T>
class Notifier {
public:
    const T& get() const { return m_value; }
    void set(T value) {
        if (m_value == value) return;
        m_value = std::move(value);
        emit m_notifier.changed();
    }
    /// Takes a request: nobody after this finds it.
    T take() { return std::exchange(m_value, T()); }

    /// Calls `listener` after every change for as long as `owner` lives.
    template <class Listener>
    void onChange(const QObject* owner, Listener listener) {
        QObject::connect(&m_notifier, &ChangeNotifier::changed, owner, std::move(listener));
    }

private:
    T m_value{};
    ChangeNotifier m_notifier;
};

}  // namespace ui
