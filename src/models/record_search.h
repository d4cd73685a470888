#pragma once
#include <QStringList>
#include <algorithm>
#include <functional>
#include <map>
#include <utility>

#include "models/records.h"
#include "util/plain_letters.h"

/// Whether `occurs(word)` holds for each of so many words.
template <class Occurs>
bool allWords(int words, Occurs occurs) {
    int word = 0;
    while (word < words && occurs(word)) ++word;
    return word == words;
}

/// On the phone nobody hears whether it is "Müller" or "Mueller": each is found by the other.
enum class Spelling { Any, AsTyped };

/// Those of the places at which `matches(place, spelling)` holds, in their order: first what is spelled as it was typed.
template <class Places, class Matches>
std::vector<int> foundAt(const Places& places, Matches matches) {
    std::vector<int> found, alike;
    for (const int place : places) {
        if (!matches(place, Spelling::Any)) continue;  // first: most don't
        (matches(place, Spelling::AsTyped) ? found : alike).push_back(place);
    }
    found.insert(found.end(), alike.begin(), alike.end());
    return found;
}

/// Finds records by what their texts contain, at every keystroke and however many there are.
/// It keeps the texts in plain letters, and makes anew only those of records that changed since: it
/// holds a copy of the list, and a record that a copy holds is never changed in place.
template <class T>
class RecordSearch {
public:
    using Texts = std::function<QStringList(const T&)>;
    /// What only a former text has is found last, as what is only spelled alike.
    explicit RecordSearch(Texts texts, Texts former = [](const T&) { return QStringList(); })
        : m_textsOf(std::move(texts)), m_formerOf(std::move(former)) {}

    /// Takes over what changed in the shop's list.
    void follow(const Records<T>& records) {
        m_places.resize(size_t(records.size()));
        for (auto& [word, hits] : m_found) hits.resize(m_places.size());
        m_records.follow(records, [&](int i) {
            const QStringList texts = m_textsOf(records.at(i));
            const QString text = texts.join(u'\n'), other = withTwoLetters((texts + m_formerOf(records.at(i))).join(u'\n'));
            const std::string own = plainLetters(text).toStdString(),
                              spelled = other == text ? own : plainLetters(other).toStdString();
            append(i, spelled == own ? own : own + '\n' + spelled, own.size());
            for (auto& [word, hits] : m_found) hits.look(*this, i, word);
        });
        if (m_texts.size() > 2 * m_tidySize) tidy();
    }

    const Records<T>& records() const { return m_records; }
    /// Searches for what is typed. What a word contains stays known: one more letter looks only through its hits, and one
    /// that is taken back finds them again.
    void lookFor(const QString& typed) {
        const QStringList plain = searchWords(typed), spelled = searchWords(withTwoLetters(typed));
        std::vector<Word> words;
        for (int i = 0; i < plain.size(); ++i) words.push_back({plain[i].toStdString(), spelled[i].toStdString()});
        std::erase_if(m_found, [&](const auto& found) {
            return std::ranges::none_of(words, [&](const Word& word) { return word.contains(found.first); });
        });
        m_words.clear();
        for (const Word& word : words) m_words.push_back(&hitsOf(word));
    }
    int words() const { return int(m_words.size()); }
    /// Whether a text of the i-th record contains this word of what was typed ...
    bool matches(int i, int word, Spelling spelling = Spelling::Any) const {
        const Hits& hits = *m_words[size_t(word)];
        return (spelling == Spelling::Any ? hits.any : hits.asTyped)[size_t(i)];
    }
    /// ... or all of them.
    bool matches(int i, Spelling spelling = Spelling::Any) const {
        return allWords(words(), [&](int word) { return matches(i, word, spelling); });
    }

private:
    struct Word {
        std::string plain, spelled;  // "muller" and "mueller" for "Müller"
        auto operator<=>(const Word&) const = default;
        bool contains(const Word& other) const { return holds(plain, other.plain) && holds(spelled, other.spelled); }
    };
    struct Hits {
        std::vector<bool> any, asTyped;  // by record
        void resize(size_t size) { any.resize(size), asTyped.resize(size); }
        void look(const RecordSearch& search, int i, const Word& word) {
            const std::string_view all = search.textOf(i), own = all.substr(0, search.m_places[size_t(i)].own);
            const bool isTyped = holds(own, word.plain), mayDiffer = own.size() < all.size() || word.plain != word.spelled;
            asTyped[size_t(i)] = isTyped;
            any[size_t(i)] = isTyped || (mayDiffer && holds(all, word.spelled));
        }
    };
    struct Place {
        size_t start, size;
        size_t own;  ///< of that as it stands; what follows has two letters for an umlaut
    };
    static bool holds(std::string_view text, std::string_view word) { return text.find(word) != std::string_view::npos; }

    const Hits& hitsOf(const Word& word) {
        if (const auto known = m_found.find(word); known != m_found.end()) return known->second;
        const std::pair<const Word, Hits>* nearest = nullptr;
        for (const auto& found : m_found)
            if (word.contains(found.first) && (!nearest || found.first.plain.size() > nearest->first.plain.size()))
                nearest = &found;
        const std::vector<bool> all(m_places.size(), true);
        Hits hits = nearest ? nearest->second : Hits{all, all};
        for (int i = 0; i < m_records.size(); ++i)
            if (hits.any[size_t(i)]) hits.look(*this, i, word);
        return m_found.emplace(word, std::move(hits)).first->second;
    }
    std::string_view textOf(int i) const {
        const Place& place = m_places[size_t(i)];
        return std::string_view(m_texts).substr(place.start, place.size);
    }
    void append(int i, std::string_view text, size_t own) {
        m_places[size_t(i)] = {m_texts.size(), text.size(), own};
        m_texts += text;
    }
    /// Puts the texts in order again, without those that were replaced.
    void tidy() {
        const std::string texts = std::exchange(m_texts, {});
        for (int i = 0; i < m_records.size(); ++i) {
            const Place place = m_places[size_t(i)];
            append(i, std::string_view(texts).substr(place.start, place.size), place.own);
        }
        m_tidySize = m_texts.size();
    }

    const Texts m_textsOf, m_formerOf;
    Records<T> m_records;
    std::string m_texts;  ///< of all records, one after another: that is read much faster than texts of their own
    size_t m_tidySize = 0;
    std::vector<Place> m_places;  ///< of each record's text in it
    std::map<Word, Hits> m_found;
    std::vector<const Hits*> m_words;  ///< of what was typed last
};

/// The places of the records by a key: the order in which a page lists them. Only what changed is put in its place anew.
template <class T, class Key, class Order = std::less<>>
class SortedPlaces {
public:
    explicit SortedPlaces(std::function<Key(const T&)> key) : m_keyOf(std::move(key)) {}

    const std::vector<int>& of(const Records<T>& records) {
        std::vector<int> changed;
        m_keys.resize(size_t(records.size()));
        m_records.follow(records, [&](int place) {
            m_keys[size_t(place)] = m_keyOf(records.at(place));
            changed.push_back(place);
        });
        if (changed.empty() && m_places.size() == m_keys.size()) return m_places;

        std::erase_if(m_places, [&](int place) {
            return size_t(place) >= m_keys.size() || std::ranges::binary_search(changed, place);
        });
        const auto isBefore = [&](int a, int b) {
            const Key &first = m_keys[size_t(a)], &second = m_keys[size_t(b)];
            return Order()(first, second) || (a < b && !Order()(second, first));
        };
        std::ranges::sort(changed, isBefore);
        const auto added = m_places.insert(m_places.end(), changed.begin(), changed.end());
        std::ranges::inplace_merge(m_places, added, isBefore);
        return m_places;
    }

private:
    const std::function<Key(const T&)> m_keyOf;
    Records<T> m_records;
    std::vector<Key> m_keys;
    std::vector<int> m_places;
};

/// Where the record stands that each of these belongs to, such as the customer of a job.
template <class T, class Owner>
class OwnerPlaces {
public:
    explicit OwnerPlaces(QString T::*owner) : m_owner(owner) {}

    void follow(const Records<T>& records, const Records<Owner>& owners) {
        const int before = m_owners.size();
        bool added = false, moved = owners.size() < before;
        m_owners.follow(owners, [&](int place) {
            const QString& id = owners.at(place).id;
            if (m_byId.value(id, -1) == place) return;  // it was only edited
            (place < before || m_byId.contains(id) ? moved : added) = true;
            m_byId.insert(id, place);
        });
        if (moved) {
            m_byId.clear();
            for (int place = 0; place < owners.size(); ++place) m_byId.insert(owners.at(place).id, place);
            m_records.clear();
        }
        m_places.resize(size_t(records.size()));
        const auto find = [&](int i) { m_places[size_t(i)] = m_byId.value(records.at(i).*m_owner, -1); };
        m_records.follow(records, find);
        for (int i = 0; added && i < records.size(); ++i)
            if (m_places[size_t(i)] < 0) find(i);
    }
    int operator[](int i) const { return m_places[size_t(i)]; }  ///< -1: nowhere

private:
    QString T::*const m_owner;
    Records<T> m_records;
    Records<Owner> m_owners;
    QHash<QString, int> m_byId;
    std::vector<int> m_places;
};
