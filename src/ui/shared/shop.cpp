#include "ui/shared/shop.h"

namespace ui {

namespace {
AppStore* theStore = nullptr;
}

AppStore& store() {
    Q_ASSERT(theStore);
    return *theStore;
}

void setStore(AppStore* store) { theStore = store; }

}  // namespace ui
