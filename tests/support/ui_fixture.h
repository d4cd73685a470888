#pragma once
#include "support/kit_driver.h"
#include "support/store_fixture.h"
#include "ui/shop.h"

/// Screens of a shop whose store lies in a folder of its own.
class ScreenTest : public StoreTest {
protected:
    ScreenTest() { ui::setStore(store.get()); }
    ~ScreenTest() override { ui::setStore(nullptr); }
};
