#include "ui/shared/shop.h"

namespace ui {

namespace {
AppStore* theStore = nullptr;
ShopLink* theLink = nullptr;
}

AppStore& store() {
    Q_ASSERT(theStore);
    return *theStore;
}

void setStore(AppStore* store) { theStore = store; }

ShopLink* shopLink() { return theLink; }
void setShopLink(ShopLink* link) { theLink = link; }

}  // namespace ui
