#include "models/format.h"
#include "models/payment_note.h"
#include "ui/counter/parts.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/shop.h"

namespace ui {
namespace {

/// Finds a gift card by its code and takes from it what the job owes.
class GiftCardPaymentDialog : public ScreenWith<Payment> {
public:
    GiftCardPaymentDialog(QString jobId, const QString& code) : m_jobId(std::move(jobId)), m_code(code) {
        if (!code.isEmpty()) look();
        connect(&m_code, &TextValue::changed, this, [this] {
            m_cardId.clear();
            m_error.clear();
            rebuild();
        });
    }

protected:
    View build() override;

private:
    void look();
    void pay();

    const QString m_jobId;
    TextValue m_code;
    QString m_cardId;  // of the card that was found
    QString m_error;
};

View GiftCardPaymentDialog::build() {
    const GiftCard* found = store().giftCards().find(m_cardId);
    const GiftCard* card = m_error.isEmpty() ? found : nullptr;
    const QString paid = found && !card ? paidWith(*found) : QString();
    const auto balance = [&] { return Text{balanceText(*card), type::body, color::good}; };
    const Button check{tr("Check{#verb}"), m_code.isBlank() ? Action() : Action([this] { look(); })};
    const Button use{tr("Use the gift card"), [this] { pay(); }};
    return DialogFrame{tr("Pay with a gift card"),
                       Column{{Field{.value = &m_code,
                                     .label = tr("Gift card code"),
                                     .input = Input::Code,
                                     .error = m_error,
                                     .onSubmit = [this] { look(); },
                                     .autofocus = !card},  // a scanned one is only to be confirmed
                               when(card, balance), when(!paid.isEmpty(), [&] { return dim(paid); })},
                              12},
                       {TextButton{tr("Cancel"), [this] { close(); }}, card ? View(use).key("use") : View(check)}};
}

void GiftCardPaymentDialog::look() {
    const GiftCard* card = store().giftCardByCode(m_code.text());
    m_cardId = card ? card->id : QString();
    m_error = giftCardRefusal(card);
    rebuild();
    if (m_error.isEmpty()) focusIn("use");  // for the next Enter
}

void GiftCardPaymentDialog::pay() {
    try {
        const std::optional<Payment> payment = store().payWithGiftCard(m_jobId, m_code.text());
        payment ? finish(*payment) : close();
    } catch (const ShopError& refused) {
        m_error = refused.message;
        rebuild();
    }
}

}  // namespace

Task<> payWithGiftCard(Caller from, QString jobId, QString code) {
    const std::optional<Payment> payment = co_await showDialog<GiftCardPaymentDialog>(from, jobId, code);
    if (payment)
        snack(from, ::tr("{amount} paid with gift card {code}",
                         {{"amount", fmtMoney(payment->amount)}, {"code", endOfCode(payment->note)}}));
}

}  // namespace ui
