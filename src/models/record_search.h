#pragma once
#include <QStringList>
#include <algorithm>
#include <functional>
#include <numeric>

#include "models/records.h"
#include "util/plain_letters.h"

/// Finds records by what their texts contain, at every keystroke and however many there are.
/// It keeps the texts in plain letters, and makes anew only those of records that changed since: it
/// holds a copy of the list, and a record that a copy holds is never changed in place.
template <class T>
class RecordSearch {
public:
    using Texts = std::function<QStringList(const T&)>;
    explicit RecordSearch(Texts texts) : m_textsOf(std::move(texts)) {}

    /// Takes over what changed in the shop's list; false when nothing did.
    bool follow(const Records<T>& records) {
        const int before = m_records.size();
        bool changed = before != records.size();
        m_texts.resize(size_t(records.size()));
        for (int i = 0; i < records.size(); ++i) {
            if (i < before && &records.at(i) == &m_records.at(i)) continue;
            m_texts[size_t(i)] = plainLetters(m_textsOf(records.at(i)).join(u'\n'));  // nobody types a line end
            changed = true;
        }
        if (!changed) return false;
        m_records = records;
        m_hits.assign(m_texts.size(), true);
        m_query.clear();
        return true;
    }

    const Records<T>& records() const { return m_records; }
    /// Searches for what is typed, in plain letters. One more letter looks only through the last hits.
    void lookFor(const QString& query) {
        if (query == m_query) return;
        const bool isMore = query.contains(m_query);
        for (size_t i = 0; i < m_texts.size(); ++i) m_hits[i] = (m_hits[i] || !isMore) && m_texts[i].contains(query);
        m_query = query;
    }
    /// Whether a text of the i-th record contains what was looked for.
    bool matches(int i) const { return m_hits[size_t(i)]; }

private:
    const Texts m_textsOf;
    Records<T> m_records;
    std::vector<QString> m_texts;
    QString m_query;           // of the hits
    std::vector<char> m_hits;  // by record
};

/// The places of the records by a key: the order in which a page lists them.
template <class T, class Key, class Order = std::less<>>
std::vector<int> placesBy(const Records<T>& records, Key key, Order order = {}) {
    using KeyValue = std::decay_t<std::invoke_result_t<Key, const T&>>;
    std::vector<KeyValue> keys;
    keys.reserve(size_t(records.size()));
    for (const T& record : records) keys.push_back(std::invoke(key, record));
    std::vector<int> places(keys.size());
    std::iota(places.begin(), places.end(), 0);
    std::ranges::stable_sort(places, order, [&](int place) -> const KeyValue& { return keys[size_t(place)]; });
    return places;
}
