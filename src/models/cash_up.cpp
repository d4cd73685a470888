#include "models/cash_up.h"

#include <ranges>

#include "l10n/l10n.h"
#include "models/record_codec.h"
#include "util/sum.h"

template <>
struct Codec<CashUp> {
    static CashUp blank() { return {.id = {}, .day = {}, .at = {}}; }
    static constexpr auto fields =
        std::tuple(field("id", &CashUp::id, OwnId), field("day", &CashUp::day), field("at", &CashUp::at),
                   field("byMethod", &CashUp::byMethod), field("expectedCash", &CashUp::expectedCash),
                   field("countedCash", &CashUp::countedCash), field("cashFloat", &CashUp::cashFloat),
                   field("salesCount", &CashUp::salesCount), field("paymentsCount", &CashUp::paymentsCount),
                   field("paidOut", &CashUp::paidOut), field("by", &CashUp::by), field("note", &CashUp::note));
};
TL_CODEC(CashUp)

double CashUp::total() const { return sumOf(std::views::values(byMethod)); }

QString purchasesLabel(double paidOut) { return paidOut < 0 ? tr("Back from suppliers") : tr("Paid out (purchases)"); }
