#include "link/customer_screens.h"
#include "ui/link/link_dot.h"
#include "ui/pages.h"
#include "ui/shared/documents_to_send.h"
#include "ui/shared/network_news.h"

namespace ui {

void followNetwork(ShopLink* link) {
    const auto tell = [link] {
        documentsToSend().set(link->receiptsToSend());
        networkNews().set(networkTrouble(link->view()));
    };
    link->onChange(link, [tell, language = L10n::onChange(tell)] { tell(); });  // and with each change of the language
    tell();
    counterScreen().onChange(link, [] {
        const std::optional<CounterSale>& sale = counterScreen().get();
        showOnCounterScreen(sale ? std::optional(CounterBasket{sale->lines, sale->total}) : std::nullopt);
    });
}

}  // namespace ui
