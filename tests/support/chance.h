#pragma once

#include <initializer_list>
#include <random>

#include "models/records.h"

/// What random people decide. The same seed gives the same day.
class Chance {
protected:
    int below(int n) { return int(m_random() % unsigned(n)); }
    bool maybe(int percent) { return below(100) < percent; }
    template <class T>
    T oneOf(std::initializer_list<T> values) {
        return values.begin()[below(int(values.size()))];
    }
    template <class T>
    const T& oneOf(const Records<T>& records) {
        static const T none{.id = "none"};
        return records.isEmpty() ? none : records.at(below(records.size()));
    }

    std::mt19937 m_random;
};
