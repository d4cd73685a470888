#pragma once
#include "ui/kit/screen.h"

namespace ui {

/// What a choice does that its screen merely remembers: Segmented<Mode>{m_mode, modes, into(this, m_mode)}
template <class T>
auto into(Screen* screen, T& member) {
    return [screen, &member](const T& chosen) {
        member = chosen;
        screen->rebuild();
    };
}

/// The same for a control that stands for one value: Chip{label, m_mode == mode, into(this, m_mode, mode)}
template <class T>
Action into(Screen* screen, T& member, std::type_identity_t<T> value) {
    return [=, keep = into(screen, member)] { keep(value); };
}

}  // namespace ui
