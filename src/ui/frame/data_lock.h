#pragma once
#include "ui/pages.h"
#include "ui/shared/shop.h"

namespace ui {

/// Tells why the shop's data cannot be changed here, and offers the way out; empty while it can.
class DataLockBanner : public ShopScreen {
protected:
    View build() override;

private:
    Flow reload();
};

/// The page that the shell shows now, below the banner. While nothing can be saved it is dimmed and inert.
class PageArea : public ShopScreen {
protected:
    View build() override;

private:
    void takeFocus(Destination page);
    std::optional<Destination> m_page;
};

}  // namespace ui
