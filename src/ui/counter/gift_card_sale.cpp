#include "models/format.h"
#include "reports/report_service.h"
#include "reports/sale_documents.h"
#include "ui/counter/counter.h"
#include "ui/counter/parts.h"
#include "ui/shared/cash_field.h"
#include "ui/shared/common.h"
#include "ui/shared/shop.h"

namespace ui {
namespace {

/// Sells a card of any value; gives its id.
class GiftCardSaleDialog : public ScreenWith<QString> {
public:
    GiftCardSaleDialog() { connect(&m_value, &TextValue::changed, this, &Screen::rebuild); }

protected:
    View build() override;

private:
    double value() const { return typedAmount(m_value); }
    void sell();

    const QString m_cardId = newId();  // a second click sells nothing more
    TextValue m_value;
    QString m_method = moneyMethods().value(0);
};

View GiftCardSaleDialog::build() {
    const AppSettings& settings = store().settings();
    const bool isReady = value() > 0 && !m_method.isEmpty();
    const Action sale = isReady ? Action([this] { sell(); }) : Action();
    return DialogFrame{tr("Sell a gift card"),
                       Column{{Field{.value = &m_value,
                                     .label = tr("Value ({currency})", {{"currency", settings.currency}}),
                                     .input = Input::Number,
                                     .autofocus = true},
                               methodPicker(this, m_method, moneyMethods()),
                               dim(tr("A gift card has no {tax} when it is sold; {tax} is paid on what it is used for. It "
                                      "is valid for 3 years.",
                                      {{"tax", settings.taxLabel()}}))},
                              12},
                       {TextButton{tr("Cancel"), [this] { close(); }}, Button{tr("Sell and print"), sale}},
                       440};
}

void GiftCardSaleDialog::sell() { finish(store().sellGiftCard(m_method, value(), m_cardId).id); }

/// Only the paper tells the customer's code, so that a jam is no end.
Task<> printGiftCard(Caller from, QString cardId) {
    const GiftCard* card = store().giftCards().find(cardId);
    if (!card) co_return;
    try {
        co_await ReportService::preview(store(), giftCardPaper(store(), *card));
    } catch (...) {
        snack(from, {.text = documentError(std::current_exception()),
                     .actionLabel = ::tr("Try again"),
                     .action = [from, cardId] { return printGiftCard(from, cardId); },
                     .stays = true});
    }
}

}  // namespace

Task<> sellGiftCard(Caller from) {
    const std::optional<QString> cardId = co_await showDialog<GiftCardSaleDialog>(from);
    if (cardId) co_await printGiftCard(from, *cardId);
}

}  // namespace ui
