#include "models/cash_up.h"

#include <ranges>

#include "l10n/l10n.h"
#include "models/format.h"
#include "models/money.h"
#include "models/record_codec.h"
#include "models/settings.h"
#include "util/sum.h"

template <>
struct Codec<CashUp> {
    static CashUp blank() { return {.id = {}, .day = {}, .at = {}}; }
    static constexpr auto fields =
        std::tuple(field("id", &CashUp::id, OwnId), field("day", &CashUp::day), field("at", &CashUp::at),
                   field("byMethod", &CashUp::byMethod), field("expectedCash", &CashUp::expectedCash),
                   field("countedCash", &CashUp::countedCash), field("cashFloat", &CashUp::cashFloat),
                   field("salesCount", &CashUp::salesCount), field("paymentsCount", &CashUp::paymentsCount),
                   field("paidOut", &CashUp::paidOut), field("by", &CashUp::by), field("note", &CashUp::note),
                   field("lateSince", &CashUp::lateSince, OmitDefault), field("late", &CashUp::late, OmitDefault));
};
TL_CODEC(CashUp)

double CashUp::total() const { return sumOf(std::views::values(byMethod)); }

QString purchasesLabel(double paidOut) { return paidOut < 0 ? tr("Back from suppliers") : tr("Paid out (purchases)"); }

QString lateLabel(std::optional<DateTime> since, const OrderedMap<double>& late, const AppSettings& settings) {
    QStringList amounts;
    for (const auto& [method, amount] : late)
        if (!sameMoney(amount, 0)) amounts << settings.methodLabel(method) + ' ' + fmtMoney(amount);
    if (!since || amounts.isEmpty()) return {};
    amounts.replaceInStrings(" ", QString(QChar::Nbsp));  // lines break between them
    return tr("Includes payments after closing on {date}: {amounts}",
              {{"date", fmtDate(*since)}, {"amounts", amounts.join(", ")}});
}
