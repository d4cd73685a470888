#pragma once
#include <QList>
#include <QString>
#include <utility>

/// Texts and their values in the order in which they were set: the data file
/// keeps that order, and so do the screens that list them. For a few entries.
template <class V>
class OrderedMap {
public:
    using Entry = std::pair<QString, V>;

    OrderedMap() = default;
    OrderedMap(std::initializer_list<Entry> entries) : m_entries(entries) {}

    auto begin() const { return m_entries.cbegin(); }
    auto end() const { return m_entries.cend(); }
    int size() const { return int(m_entries.size()); }
    bool isEmpty() const { return m_entries.isEmpty(); }

    /// The value of this key, or nullptr.
    const V* find(const QString& key) const {
        for (const Entry& e : m_entries)
            if (e.first == key) return &e.second;
        return nullptr;
    }
    bool contains(const QString& key) const { return find(key); }
    V value(const QString& key, const V& fallback = {}) const {
        const V* found = find(key);
        return found ? *found : fallback;
    }
    QStringList keys() const {
        QStringList keys;
        for (const Entry& e : m_entries) keys << e.first;
        return keys;
    }

    /// The value of this key, to be changed; a new key goes to the end.
    V& operator[](const QString& key) {
        for (Entry& e : m_entries)
            if (e.first == key) return e.second;
        return m_entries.emplaceBack(key, V{}).second;
    }
    void remove(const QString& key) {
        m_entries.removeIf([&](const Entry& e) { return e.first == key; });
    }
    void clear() { m_entries.clear(); }

    bool operator==(const OrderedMap&) const = default;

private:
    QList<Entry> m_entries;
};
