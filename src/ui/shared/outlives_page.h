#pragma once
#include "ui/shared/shop.h"

namespace ui {

/// What outlives its page. It ends with the store's run at the latest; docs/architecture.md lists all of it. Each has a type
/// of its own.
template <class T>
T& outlivingPage() {
    static auto* kept = new std::pair<QString, T>;  // records go with the program
    if (std::exchange(kept->first, store().session()) != store().session()) kept->second = T();
    return kept->second;
}

}  // namespace ui
