#pragma once
#include <QStringList>
#include <algorithm>
#include <functional>
#include <map>
#include <numeric>

#include "models/records.h"
#include "util/plain_letters.h"

/// Whether `occurs(word)` holds for each of so many words.
template <class Occurs>
bool allWords(int words, Occurs occurs) {
    int word = 0;
    while (word < words && occurs(word)) ++word;
    return word == words;
}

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
        m_found.clear();
        m_words.clear();
        return true;
    }

    const Records<T>& records() const { return m_records; }
    /// Searches for what is typed. What a word contains stays known: one more letter looks only through its hits, and one
    /// that is taken back finds them again.
    void lookFor(const QString& typed) {
        const QStringList words = searchWords(typed);
        std::erase_if(m_found, [&](const auto& found) {
            return std::ranges::none_of(words, [&](const QString& word) { return word.contains(found.first); });
        });
        m_words.clear();
        for (const QString& word : words) m_words.push_back(&hitsOf(word));
    }
    int words() const { return int(m_words.size()); }
    /// Whether a text of the i-th record contains this word of what was typed ...
    bool matches(int i, int word) const { return (*m_words[size_t(word)])[size_t(i)]; }
    /// ... or all of them.
    bool matches(int i) const {
        return allWords(words(), [&](int word) { return matches(i, word); });
    }

private:
    using Hits = std::vector<bool>;  // by record

    const Hits& hitsOf(const QString& word) {
        if (const auto known = m_found.find(word); known != m_found.end()) return known->second;
        const std::pair<const QString, Hits>* nearest = nullptr;
        for (const auto& found : m_found)
            if (word.contains(found.first) && (!nearest || found.first.size() > nearest->first.size())) nearest = &found;
        Hits hits = nearest ? nearest->second : Hits(m_ends.size(), true);
        const std::string wanted = word.toStdString();
        for (int i = 0; i < m_records.size(); ++i)
            if (hits[size_t(i)] && textOf(i).find(wanted) == std::string_view::npos) hits[size_t(i)] = false;
        return m_found.emplace(word, std::move(hits)).first->second;
    }
    size_t startOf(int i) const { return i ? m_ends[size_t(i) - 1] : 0; }
    std::string_view textOf(int i) const {
        return std::string_view(m_texts).substr(startOf(i), m_ends[size_t(i)] - startOf(i));
    }

    const Texts m_textsOf;
    Records<T> m_records;
    std::string m_texts;         ///< of all records, one after another: that is read much faster than texts of their own
    std::vector<size_t> m_ends;  ///< of each record's text in it
    std::map<QString, Hits> m_found;
    std::vector<const Hits*> m_words;  ///< of what was typed last
};

/// Where each record stands in the list, by its id.
template <class T>
QHash<QString, int> placesById(const Records<T>& records) {
    QHash<QString, int> places;
    places.reserve(records.size());
    for (int i = 0; i < records.size(); ++i) places.insert(records.at(i).id, i);
    return places;
}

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
