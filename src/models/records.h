#pragma once
#include <QHash>
#include <QString>
#include <atomic>
#include <memory>
#include <vector>

/// One of the shop's record lists, in the order of the data file.
///
/// Copying a list copies handles, not records: that copy is what a save writes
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

public:
    class const_iterator {
    public:
        using value_type = T;
        using difference_type = std::ptrdiff_t;
        using iterator_category = std::bidirectional_iterator_tag;
        using pointer = const T*;
        using reference = const T&;
        const_iterator() = default;
        explicit const_iterator(typename std::vector<Handle>::const_iterator it) : m_it(it) {}
        const T& operator*() const { return **m_it; }
        const T* operator->() const { return m_it->get(); }
        const_iterator& operator++() { ++m_it; return *this; }
        const_iterator operator++(int) { auto old = *this; ++m_it; return old; }
        const_iterator& operator--() { --m_it; return *this; }
        const_iterator operator--(int) { auto old = *this; --m_it; return old; }
        bool operator==(const const_iterator&) const = default;

    private:
        typename std::vector<Handle>::const_iterator m_it;
    };

    const_iterator begin() const { return const_iterator(m_list.begin()); }
    const_iterator end() const { return const_iterator(m_list.end()); }
    auto rbegin() const { return std::make_reverse_iterator(end()); }
    auto rend() const { return std::make_reverse_iterator(begin()); }
    int size() const { return int(m_list.size()); }
    bool isEmpty() const { return m_list.empty(); }
    const T& at(int i) const { return *m_list[size_t(i)]; }
    const T& last() const { return *m_list.back(); }

    /// The first record with this id, or nullptr.
    const T* find(const QString& id) const {
        const int i = indexOf(id);
        return i < 0 ? nullptr : m_list[size_t(i)].get();
    }
    bool contains(const QString& id) const { return indexOf(id) >= 0; }

    /// The same, to be changed; its id stays as it is.
    T* edit(const QString& id) {
        const int i = indexOf(id);
        return i < 0 ? nullptr : &editAt(i);
    }
    T& editAt(int i) {
        m_version = newVersion();
        Handle& handle = m_list[size_t(i)];
        if (handle.use_count() > 1) handle = std::make_shared<T>(*handle);
        return *handle;
    }

    T& append(T record) {
        m_version = newVersion();
        m_list.push_back(std::make_shared<T>(std::move(record)));
        if constexpr (requires(const T& t) { t.id; })
            if (!m_index.isEmpty() && !m_index.contains(m_list.back()->id)) m_index.insert(m_list.back()->id, size() - 1);
        return *m_list.back();
    }
    T& prepend(T record) { return insert(0, std::move(record)); }
    T& insert(int at, T record) {
        movePlaces();
        return **m_list.insert(m_list.begin() + at, std::make_shared<T>(std::move(record)));
    }
    /// Replaces the record of the same id in its place, or appends it.
    T& put(T record) {
        const int i = indexOf(record.id);
        if (i < 0) return append(std::move(record));
        m_version = newVersion();
        m_list[size_t(i)] = std::make_shared<T>(std::move(record));
        return *m_list[size_t(i)];
    }
    bool remove(const QString& id) {
        const int i = indexOf(id);
        if (i >= 0) removeAt(i);
        return i >= 0;
    }
    void removeAt(int i) {
        movePlaces();
        m_list.erase(m_list.begin() + i);
    }
    template <class Predicate>
    int removeIf(Predicate gone) {
        movePlaces();
        return int(std::erase_if(m_list, [&](const Handle& h) { return gone(std::as_const(*h)); }));
    }
    void clear() {
        movePlaces();
        m_list.clear();
    }
    /// Takes over the records of another list, and calls changed(i) for each that is not the one that was there.
    template <class Changed>
    void follow(const Records& other, Changed changed) {
        if (m_version == other.m_version) return;
        m_index.clear();
        m_version = other.m_version;
        m_list.resize(other.m_list.size());
        for (size_t i = 0; i < m_list.size(); ++i)
            if (m_list[i] != other.m_list[i]) {
                m_list[i] = other.m_list[i];
                changed(int(i));
            }
    }
    void reserve(int n) { m_list.reserve(size_t(n)); }

private:
    static quint64 newVersion() {
        static std::atomic<quint64> last = 0;
        return ++last;
    }
    void movePlaces() {
        m_version = newVersion();
        m_index.clear();
    }

    // The index is made when first asked for and dropped when places move.
    int indexOf(const QString& id) const
        requires requires(const T& t) { t.id; }
    {
        if (m_index.isEmpty() && !m_list.empty()) {
            m_index.reserve(size());
            for (int i = size() - 1; i >= 0; --i) m_index.insert(m_list[size_t(i)]->id, i);
        }
        return m_index.value(id, -1);
    }

    std::vector<Handle> m_list;
    mutable QHash<QString, int> m_index;
    quint64 m_version = 0;  ///< lists of one version hold the same records
};
