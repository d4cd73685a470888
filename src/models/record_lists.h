#pragma once
#include <QList>
#include <QSet>
#include <algorithm>
#include <functional>
#include <utility>

#include "models/records.h"

// Selections of records for screens. The pointers hold until the store next changes.

template <class T, class Wanted>
QList<const T*> recordsWhere(const Records<T>& records, Wanted wanted) {
    QList<const T*> found;
    for (const T& record : records)
        if (std::invoke(wanted, record)) found << &record;
    return found;
}

/// Removes those of `added` that are still as they were added and may go.
template <class T, class MayGo>
void removeUnchanged(Records<T>& records, const QList<T>& added, MayGo mayGo) {
    QSet<QString> gone;
    for (const T& record : added) {
        const T* stored = records.find(record.id);
        if (stored && *stored == record && mayGo(record)) gone << record.id;
    }
    records.removeIf([&](const T& record) { return gone.contains(record.id); });
}

template <class T>
QList<const T*> allOf(const Records<T>& records) {
    return recordsWhere(records, [](const T&) { return true; });
}

/// By a key that is made once a record; equal ones keep their order.
template <class T, class Key, class Order = std::less<>>
QList<const T*> sortedBy(const QList<const T*>& records, Key key, Order order = {}) {
    using KeyValue = std::decay_t<std::invoke_result_t<Key, const T&>>;
    QList<std::pair<KeyValue, const T*>> keyed;
    keyed.reserve(records.size());
    for (const T* record : records) keyed.emplaceBack(std::invoke(key, *record), record);
    std::ranges::stable_sort(keyed, order, [](const auto& entry) -> const KeyValue& { return entry.first; });

    QList<const T*> sorted;
    sorted.reserve(keyed.size());
    for (const auto& entry : std::as_const(keyed)) sorted << entry.second;
    return sorted;
}

template <class T, class Key>
QList<const T*> newestFirst(const QList<const T*>& records, Key date) {
    return sortedBy(records, date, std::greater<>());
}
