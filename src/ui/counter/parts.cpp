#include "ui/counter/parts.h"

#include "l10n/sentence.h"
#include "models/format.h"
#include "models/money.h"
#include "models/payment_note.h"
#include "ui/kit/into.h"
#include "ui/pages.h"
#include "ui/shared/cash_field.h"
#include "ui/shared/common.h"
#include "ui/shared/shop.h"
#include "ui/shared/staff_lock.h"
#include "util/joined.h"

namespace ui {

View titledPanel(const QString& title, View trailing, Views content, int gap) {
    const View body = Column{{SectionTitle{title, std::move(trailing)}, Column{std::move(content), gap}.shrink()}, 0};
    return Column{{Panel{body}.shrink()}};  // no higher than its content, whatever stands beside it
}

View methodPicker(Screen* screen, QString& method, const QStringList& methods) {
    Options<QString> options;
    for (const QString& each : methods) options.emplace_back(each, store().settings().methodLabel(each));
    return Picker<QString>{::tr("Paid by"), method, options, into(screen, method)};
}

namespace {

class SingleSaleDialog : public ScreenWith<QString> {
public:
    explicit SingleSaleDialog(SingleSale sale) : m_sale(std::move(sale)) {
        connect(&m_price, &TextValue::changed, this, &Screen::rebuild);
    }

protected:
    View build() override {
        const bool isPriced = typedAmount(m_price) > 0;
        const Action sell = [this] { sellFor(typedAmount(m_price)); };
        const auto missing = [] { return Text{tr("Choose how the customer paid."), type::small, color::error}; };
        const auto total = [this] {
            return Text{labelled(tr("Total"), fmtMoney(m_sale.total(typedAmount(m_price)))), type::section};
        };
        return DialogFrame{
            m_sale.title,
            Column{
                {Field{.value = &m_price, .label = m_sale.label, .input = Input::Number, .help = m_sale.help, .autofocus = true},
                 when(m_sale.total && isPriced, total), methodPicker(this, m_method, moneyMethods()),
                 when(m_asksMethod && m_method.isEmpty(), missing)},
                12},
            {TextButton{tr("Cancel"), [this] { close(); }}, Button{m_sale.button, isPriced ? sell : Action()}},
            440};
    }

private:
    Flow sellFor(double price) {
        m_asksMethod = true;
        rebuild();
        if (m_method.isEmpty()) co_return;
        if (m_sale.ask && !co_await confirm(this, m_sale.ask(price))) co_return;
        finish(m_sale.sell(m_method, price));
    }

    const SingleSale m_sale;
    TextValue m_price{m_sale.price};
    QString m_method = onlyMethod(moneyMethods());
    bool m_asksMethod = false;  // somebody tried to sell without one
};

}  // namespace

Task<std::optional<QString>> sellSingly(Caller from, SingleSale sale) {
    return showDialog<SingleSaleDialog>(from, std::move(sale));
}

View cashDifference(double counted, double expected, const CountTexts& texts) {
    const double difference = store().payable(counted - expected);
    if (difference == 0) return dim(::tr(texts.right));
    return Text{::tr(difference > 0 ? texts.over : texts.missing, {{"amount", fmtMoney(qAbs(difference))}}), type::small,
                color::warn};
}

QString refundText(const Sale& sale) {
    QStringList numbers;
    for (const CreditNote& note : sale.creditNotes) numbers << note.number;
    if (numbers.isEmpty()) return {};
    return ::tr("Refunded {amount} ({numbers})",
                {{"amount", fmtMoney(sale.credited(store().settings()))}, {"numbers", numbers.join(", ")}});
}

QString paidWith(const GiftCard& card) {
    constexpr int mostNamed = 3;
    const QList<const Job*> jobs = store().jobsIn(card.issuedAt.startOfDay(), DateTime::now().dayAfter(1));
    QStringList paid;
    for (auto job = jobs.rbegin(); job != jobs.rend() && paid.size() < mostNamed; ++job)
        for (const Payment& payment : (*job)->payments)
            if (payment.amount > 0 && isPaidWith(card, payment, store().settings()))
                paid << joined({(*job)->number, fmtDate(payment.at), fmtMoney(payment.amount)});
    return paid.join('\n');
}

QString giftCardRefusal(const GiftCard* card) {
    if (!card) return ::tr("No gift card with this code.");
    if (card->expiredAt(DateTime::now())) return ::tr("This gift card expired on {date}.", {{"date", fmtDate(card->expires)}});
    if (!isOwed(card->balance)) return ::tr("This gift card has been used up.");
    return {};
}

QString balanceText(const GiftCard& card) {
    return ::tr("Balance {amount}, valid until {date}", {{"amount", fmtMoney(card.balance)}, {"date", fmtDate(card.expires)}});
}

QString aboutGiftCard(const QString& code) {
    const GiftCard* card = store().giftCardByCode(code);
    if (!card) return {};
    const QString refused = giftCardRefusal(card);
    return card->code + " · " +
           (refused.isEmpty() ? balanceText(*card) + ". " + ::tr("Gift cards pay for repairs.")
                              : (refused + '\n' + paidWith(*card)).trimmed());
}

bool maySell(Caller from, const LineItem& line) {
    const std::optional<Permission> right = store().rightToSell(line);
    if (!right) return true;
    if (!allowed(from, *right)) return false;
    store().agreeTo(line);
    return true;
}

}  // namespace ui
