#pragma once
#include "store/app_store.h"
#include "ui/kit/kit.h"

class ShopLink;  // link/shop_link.h

/// What the screens share: the shop's one store, and its network.
namespace ui {

/// Valid from start-up until the program ends.
AppStore& store();
/// Set by start-up, and by tests for a store of their own.
void setStore(AppStore* store);

/// This PC's place among the shop's PCs; nullptr when it cannot be read, or in a test without one.
ShopLink* shopLink();
void setShopLink(ShopLink* link);

/// A screen that shows shop data: it rebuilds after every change of the store, once it is seen.
/// It keeps ids of records, never records: any of them may have gone since.
template <class Base = Screen>
class ShopScreenOf : public Base {
public:
    ShopScreenOf() {
        store().onChange(this, [this] { this->rebuildWhenSeen(); });
    }
};
using ShopScreen = ShopScreenOf<>;

}  // namespace ui
