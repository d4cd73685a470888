#include "ui/counter/parts.h"

#include "models/format.h"
#include "models/money.h"
#include "ui/kit/into.h"
#include "ui/shared/shop.h"
#include "ui/shared/staff_lock.h"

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

View cashDifference(double counted, double expected, const CountTexts& texts) {
    const double difference = counted - expected;
    if (qAbs(difference) < 0.005) return dim(::tr(texts.right));
    return Text{::tr(difference > 0 ? texts.over : texts.missing, {{"amount", fmtMoney(qAbs(difference))}}), type::small,
                color::warn};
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

bool maySell(Caller from, const LineItem& line) {
    const std::optional<Permission> right = store().rightToSell(line);
    return !right || allowed(from, *right);
}

}  // namespace ui
