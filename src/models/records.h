#pragma once
#include <QHash>
#include <QString>
#include <atomic>
#include <memory>
#include <unordered_set>
#include <utility>
#include <vector>

/// One of the shop's record lists, in the order of the data file.
///
/// Copying a list copies handles on blocks of records: that copy is what a save writes
/// while work goes on. `edit` gives the record a life of its own first when a
/// copy still holds it, so a copy never changes. A worker that read a copy hands
/// it back, so that only the UI thread ever lets go of records.
///
/// Everything is found by id. Between two turns of the event loop any record
/// may be replaced: keep ids, never pointers. Within an operation, call `edit`
/// before reading from the record, not after.
template <class T>
class Records {
    using Handle = std::shared_ptr<T>;
    using Block = std::vector<Handle>;  // all but the last are full

public:
    class const_iterator {
    public:
        using value_type = T;
        using difference_type = std::ptrdiff_t;
        using iterator_category = std::bidirectional_iterator_tag;
        using pointer = const T*;
        using reference = const T&;
        const_iterator() = default;
        const_iterator(const Records& records, int place) : m_records(&records), m_place(place) {}
        const T& operator*() const { return m_records->at(m_place); }
        const T* operator->() const { return &**this; }
        const_iterator& operator++() { ++m_place; return *this; }
        const_iterator operator++(int) { auto old = *this; ++m_place; return old; }
        const_iterator& operator--() { --m_place; return *this; }
        const_iterator operator--(int) { auto old = *this; --m_place; return old; }
        bool operator==(const const_iterator&) const = default;

    private:
        const Records* m_records = nullptr;
        int m_place = 0;
    };

    const_iterator begin() const { return {*this, 0}; }
    const_iterator end() const { return {*this, size()}; }
    auto rbegin() const { return std::make_reverse_iterator(end()); }
    auto rend() const { return std::make_reverse_iterator(begin()); }
    int size() const { return isEmpty() ? 0 : int(m_blocks.size() - 1) * BlockSize + int(m_blocks.back()->size()); }
    bool isEmpty() const { return m_blocks.empty(); }
    const T& at(int i) const { return *(*m_blocks[size_t(i / BlockSize)])[size_t(i % BlockSize)]; }
    const T& last() const { return *m_blocks.back()->back(); }

    /// The first record with this id, or nullptr.
    const T* find(const QString& id) const {
        const int i = indexOf(id);
        return i < 0 ? nullptr : &at(i);
    }
    bool contains(const QString& id) const { return indexOf(id) >= 0; }

    /// The same, to be changed; its id stays as it is.
    T* edit(const QString& id) {
        const int i = indexOf(id);
        return i < 0 ? nullptr : &editAt(i);
    }
    T& editAt(int i) {
        m_version = newVersion();
        Handle& handle = own(i);
        if (handle.use_count() > 1) handle = std::make_shared<T>(*handle);
        return *handle;
    }

    T& append(T record) {
        m_version = newVersion();
        const int place = size();
        if (place % BlockSize == 0) m_blocks.push_back(std::make_shared<Block>());
        T& added = *own(m_blocks.back()).emplace_back(std::make_shared<T>(std::move(record)));
        if constexpr (requires(const T& t) { t.id; })
            if (!m_index.places.isEmpty() && !m_index.places.contains(added.id)) m_index.places.insert(added.id, place);
        return added;
    }
    T& prepend(T record) { return insert(0, std::move(record)); }
    T& insert(int at, T record) {
        T& added = append(std::move(record));
        movePlaces();
        for (int i = size() - 1; i > at; --i) std::swap(own(i), own(i - 1));
        return added;
    }
    /// Replaces the record of the same id in its place, or appends it.
    T& put(T record) {
        const int i = indexOf(record.id);
        if (i < 0) return append(std::move(record));
        m_version = newVersion();
        return *(own(i) = std::make_shared<T>(std::move(record)));
    }
    bool remove(const QString& id) {
        const int i = indexOf(id);
        if (i >= 0) removeAt(i);
        return i >= 0;
    }
    void removeAt(int i) {
        movePlaces();
        for (const int last = size() - 1; i < last; ++i) std::swap(own(i), own(i + 1));
        truncate(i);
    }
    template <class Predicate>
    int removeIf(Predicate gone) {
        movePlaces();
        const int before = size();
        int kept = 0;
        for (int i = 0; i < before; ++i) {
            if (gone(at(i))) continue;
            if (kept != i) std::swap(own(kept), own(i));
            ++kept;
        }
        truncate(kept);
        return before - kept;
    }
    void clear() {
        movePlaces();
        m_blocks.clear();
    }
    /// Whether one is a copy of the other, and neither was changed since.
    bool isSameAs(const Records& other) const { return m_version == other.m_version; }
    /// Where another list differs: all that stands before and behind these places is the same in both.
    struct Difference {
        int from, end, endOfOther;
    };
    Difference difference(const Records& other) const {
        Difference d{isSameAs(other) ? size() : 0, size(), other.size()};
        const auto isSameBlock = [&](int i) { return m_blocks[size_t(i / BlockSize)] == other.m_blocks[size_t(i / BlockSize)]; };
        while (d.from < std::min(d.end, d.endOfOther)) {
            if (d.from % BlockSize == 0 && isSameBlock(d.from))
                d.from = std::min(d.from + BlockSize, d.end);
            else if (&at(d.from) == &other.at(d.from))
                ++d.from;
            else
                break;
        }
        while (std::min(d.end, d.endOfOther) > d.from) {
            const bool isBlock = d.end == d.endOfOther && d.end % BlockSize == 0 && isSameBlock(d.end - 1);
            if (!isBlock && &at(d.end - 1) != &other.at(d.endOfOther - 1)) break;
            d.end -= isBlock ? BlockSize : 1;
            d.endOfOther -= isBlock ? BlockSize : 1;
        }
        return d;
    }
    /// Calls gone(record) for each that only this list holds, and then fresh(record) for each that only the other one does.
    template <class Gone, class Fresh>
    void compare(const Records& other, Gone gone, Fresh fresh) const {
        const auto [from, end, endOfOther] = difference(other);
        std::unordered_set<const T*> theirs;
        for (int i = from; i < endOfOther; ++i) theirs.insert(&other.at(i));
        for (int i = from; i < end; ++i)
            if (!theirs.erase(&at(i))) gone(at(i));
        for (int i = from; i < endOfOther && !theirs.empty(); ++i)
            if (theirs.contains(&other.at(i))) fresh(other.at(i));
    }
    /// Takes over the records of another list, and then calls changed(i) for each that is not the one that was there.
    template <class Changed>
    void follow(const Records& other, Changed changed) {
        if (isSameAs(other)) return;
        movePlaces();
        m_version = other.m_version;
        const auto before = std::exchange(m_blocks, other.m_blocks);
        for (size_t b = 0; b < m_blocks.size(); ++b) {
            const Block none, &old = b < before.size() ? *before[b] : none, &now = *m_blocks[b];
            for (size_t i = 0; &old != &now && i < now.size(); ++i)
                if (i >= old.size() || old[i] != now[i]) changed(int(b) * BlockSize + int(i));
        }
    }

private:
    static constexpr int BlockSize = 256;

    static quint64 newVersion() {
        static std::atomic<quint64> last = 0;
        return ++last;
    }
    void movePlaces() {
        m_version = newVersion();
        m_index.places.clear();
    }
    /// A block that no copy holds.
    static Block& own(std::shared_ptr<Block>& block) {
        if (block.use_count() > 1) block = std::make_shared<Block>(*block);
        return *block;
    }
    Handle& own(int i) { return own(m_blocks[size_t(i / BlockSize)])[size_t(i % BlockSize)]; }
    void truncate(int size) {
        m_blocks.resize(size_t((size + BlockSize - 1) / BlockSize));
        if (size % BlockSize) own(m_blocks.back()).resize(size_t(size % BlockSize));
    }

    // The index is made when first asked for and dropped when places move.
    int indexOf(const QString& id) const
        requires requires(const T& t) { t.id; }
    {
        QHash<QString, int>& places = m_index.places;
        if (places.isEmpty() && !isEmpty()) {
            places.reserve(size());
            for (int i = size() - 1; i >= 0; --i) places.insert(at(i).id, i);
        }
        return places.value(id, -1);
    }
    /// A copy makes its own when it is asked: few are, and they would keep the list from adding to its own.
    struct Index {
        Index() = default;
        Index(const Index&) {}
        Index(Index&&) = default;
        Index& operator=(const Index&) { places.clear(); return *this; }
        Index& operator=(Index&&) = default;
        QHash<QString, int> places;
    };

    std::vector<std::shared_ptr<Block>> m_blocks;
    mutable Index m_index;
    quint64 m_version = 0;  ///< lists of one version hold the same records
};
