#pragma once
#include "ui/shared/shop.h"

namespace ui {

/// How a long list shows a record by its id. The record may go before its row comes into sight.
/// lazyRows(ids, rowOf(&AppStore::orders, [this](const PurchaseOrder& order) { return row(order); }))
template <class T, class Build>
auto rowOf(const Records<T>& (AppStore::*records)() const, Build build) {
    return [=](const QString& id) -> View {
        const T* record = (store().*records)().find(id);
        return record ? View(build(*record)).key(id) : View(Column{});
    };
}

}  // namespace ui
