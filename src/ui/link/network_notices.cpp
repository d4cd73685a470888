#include "link/customer_screens.h"
#include "link/shop_link.h"
#include "ui/pages.h"
#include "ui/shared/documents_to_send.h"

namespace ui {

void followNetwork(ShopLink* link) {
    const auto tell = [link] { documentsToSend().set(link->receiptsToSend()); };
    link->onChange(link, tell);
    tell();
    counterScreen().onChange(link, [] {
        const std::optional<CounterSale>& sale = counterScreen().get();
        showOnCounterScreen(sale ? std::optional(CounterBasket{sale->lines, sale->total}) : std::nullopt);
    });
}

}  // namespace ui
