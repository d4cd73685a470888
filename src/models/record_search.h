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
        const auto isKnown = [&](int i) { return i < before && &records.at(i) == &m_records.at(i); };
        int same = 0;
        while (same < records.size() && isKnown(same)) ++same;
        if (same == before && same == records.size()) return false;

        std::string texts(m_texts, 0, startOf(same));
        std::vector<size_t> ends(m_ends.begin(), m_ends.begin() + same);
        texts.reserve(m_texts.size());
        for (int i = same; i < records.size(); ++i) {
            texts += isKnown(i) ? std::string(textOf(i)) : plainLetters(m_textsOf(records.at(i)).join(u'\n')).toStdString();
            ends.push_back(texts.size());
        }
        m_texts = std::move(texts);
        m_ends = std::move(ends);
        m_records = records;
        m_found = {{QString(), std::vector<bool>(m_ends.size(), true)}};
        return true;
    }

    const Records<T>& records() const { return m_records; }
    /// Searches for what is typed, in plain letters. One more letter looks only through the last hits, and
    /// one that is taken back finds what was found before it.
    void lookFor(const QString& query) {
        while (!query.contains(m_found.back().query)) m_found.pop_back();
        if (query == m_found.back().query) return;
        std::vector<bool> hits = m_found.back().hits;
        const std::string wanted = query.toStdString();
        for (int i = 0; i < m_records.size(); ++i)
            if (hits[size_t(i)] && textOf(i).find(wanted) == std::string_view::npos) hits[size_t(i)] = false;
        m_found.push_back({query, std::move(hits)});
    }
    /// Whether a text of the i-th record contains what was looked for.
    bool matches(int i) const { return m_found.back().hits[size_t(i)]; }

private:
    size_t startOf(int i) const { return i ? m_ends[size_t(i) - 1] : 0; }
    std::string_view textOf(int i) const {
        return std::string_view(m_texts).substr(startOf(i), m_ends[size_t(i)] - startOf(i));
    }

    const Texts m_textsOf;
    Records<T> m_records;
    std::string m_texts;         ///< of all records, one after another: that is read much faster than texts of their own
    std::vector<size_t> m_ends;  ///< of each record's text in it
    struct Found {
        QString query;
        std::vector<bool> hits;  ///< by record
    };
    std::vector<Found> m_found{{}};  ///< each query contains the one before; the first is blank, and all are hits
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
