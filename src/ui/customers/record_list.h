#pragma once
#include <numeric>

#include "rules/record_search.h"
#include "ui/kit/kit.h"

/// What the pages of all customers and of all devices have in common.
namespace ui {

/// The places of the records in the order in which a page lists them.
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

/// A searched list as a page of the shell shows it: heading, search, choices and rows.
struct RecordList {
    PageHeader header;
    TextValue* query;
    QString searchHint;
    Views chips;
    QStringList shown;  // ids
    std::function<View(const QString& id)> row;
    View empty;  // in place of the rows
};
View recordListPage(QWidget* page, RecordList list);

/// In place of the rows when the search or the choice leaves none.
View noMatches(const QString& icon, const QString& message, Action onClear);

}  // namespace ui
