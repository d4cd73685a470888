#pragma once
#include <QStringList>
#include <algorithm>
#include <functional>
#include <vector>

#include "models/records.h"

/// Finds records by something that they say, such as the jobs of a device or the customers with a phone number, without a
/// walk through those of all the years. An empty key is the same as nothing. `Keys` is a QString, or a QStringList where
/// a record has several.
template <class T, class Keys = QString>
class RecordsByKey {
public:
    explicit RecordsByKey(std::function<Keys(const T&)> keysOf = {}) : m_keysOf(std::move(keysOf)) {}

    /// In the order of the list. What changed since the last call is looked at anew.
    QList<const T*> of(const QString& key, const Records<T>& records) {
        follow(records);
        QList<const T*> found;
        for (const int place : m_places.value(key)) found << &records.at(place);
        return found;
    }
    /// Reads them now rather than with the next call.
    void follow(const Records<T>& records) {
        for (size_t gone = size_t(records.size()); gone < m_keys.size(); ++gone) put(int(gone), {});
        m_keys.resize(size_t(records.size()));
        m_known.follow(records, [&](int place) { put(place, m_keysOf(records.at(place))); });
    }
    RecordsByKey unread() const { return RecordsByKey(m_keysOf); }  ///< one for a worker to fill

private:
    void put(int place, const Keys& keys) {
        Keys& known = m_keys[size_t(place)];
        if (known == keys) return;
        for (const QString& key : QStringList(known)) m_places[key].removeOne(place);
        for (const QString& key : QStringList(keys)) {
            if (key.isEmpty()) continue;
            QList<int>& places = m_places[key];
            places.insert(std::ranges::lower_bound(places, place), place);
        }
        known = keys;
    }

    std::function<Keys(const T&)> m_keysOf;
    Records<T> m_known;
    std::vector<Keys> m_keys;  ///< by place
    QHash<QString, QList<int>> m_places;
};
