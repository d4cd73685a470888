#pragma once
#include <functional>

/// What a list's entries amount to.
template <class List, class Amount = std::identity>
double sumOf(const List& list, Amount amount = {}) {
    double sum = 0;
    for (const auto& entry : list) sum += std::invoke(amount, entry);
    return sum;
}
