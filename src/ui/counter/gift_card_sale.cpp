#include "models/format.h"
#include "reports/report_service.h"
#include "reports/sale_documents.h"
#include "ui/counter/counter.h"
#include "ui/counter/parts.h"
#include "ui/shared/common.h"
#include "ui/shared/shop.h"

namespace ui {
namespace {

/// Only the paper tells the customer's code: neither a jam nor a preview that was closed is the end.
Task<> printGiftCard(Caller from, QString cardId) {
    const GiftCard* sold = store().giftCards().find(cardId);
    if (!sold) co_return;
    const GiftCard card = *sold;
    QString missing = card.code + " · " + balanceText(card);
    try {
        if (co_await ReportService::preview(store(), giftCardPaper(store(), card))) co_return;
    } catch (...) {
        missing = documentError(std::current_exception());
    }
    snack(from, {.text = missing,
                 .actionLabel = ::tr("Print"),
                 .action = [from, cardId] { return printGiftCard(from, cardId); },
                 .stays = true});
}

}  // namespace

Task<> sellGiftCard(Caller from) {
    const AppSettings& settings = store().settings();
    const std::optional<QString> cardId = co_await sellSingly(
        from,
        {.title = ::tr("Sell a gift card"),
         .label = ::tr("Value ({currency})", {{"currency", settings.currency}}),
         .help = ::tr("A gift card has no {tax} when it is sold; {tax} is paid on what it is used for. It is valid for 3 years.",
                      {{"tax", settings.taxLabel()}}),
         .button = ::tr("Sell and print"),
         .sell = [id = newId()](const QString& method, double value) { return store().sellGiftCard(method, value, id).id; },
         .ask =
             [](double value) {
                 return Question{.title = ::tr("Sell a gift card of {amount}?", {{"amount", fmtMoney(value)}}),
                                 .message = ::tr("This cannot be undone."),
                                 .confirmLabel = ::tr("Sell and print")};
             }});
    if (cardId) co_await printGiftCard(from, *cardId);
}

}  // namespace ui
