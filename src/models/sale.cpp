#include "models/sale.h"

#include "models/money.h"
#include "models/record_codec.h"
#include "models/settings.h"

template <>
struct Codec<Sale> {
    static Sale blank() { return {.id = {}, .at = {}}; }
    static constexpr auto fields = std::tuple(
        field("id", &Sale::id, OwnId), field("number", &Sale::number), field("at", &Sale::at), field("lines", &Sale::lines),
        field("method", &Sale::method, BuiltInName), field("customerId", &Sale::customerId, NullEmpty),
        field("customerName", &Sale::customerName, OmitDefault | Personal), field("seller", &Sale::seller),
        field("taxRate", &Sale::taxRate), field("pricesIncludeTax", &Sale::pricesIncludeTax),
        field("tendered", &Sale::tendered), field("rounding", &Sale::rounding), field("voidedAt", &Sale::voidedAt),
        field("voidReason", &Sale::voidReason), field("formerNumber", &Sale::formerNumber, OmitDefault),
        field("marginScheme", &Sale::marginScheme, OmitDefault), field("creditNotes", &Sale::creditNotes, OmitDefault));
};
TL_CODEC(Sale)

double Sale::amountPaid(const AppSettings& settings) const {
    const int decimals = settings.currencyDecimals;
    return roundTo(totals().rounded(decimals).gross + rounding, decimals);
}

double Sale::credited(const AppSettings& settings) const {
    return sumOf(creditNotes, [&](const CreditNote& note) { return note.total(settings); });
}

double Sale::creditable(const AppSettings& settings) const {
    const int decimals = settings.currencyDecimals;
    return leftToPay(totals().rounded(decimals).gross - credited(settings), decimals);
}

double Sale::creditedQty(int line, bool onlyRestocked) const {
    return sumOf(creditNotes, [&](const CreditNote& note) { return note.creditedQty(line, onlyRestocked); });
}

double Sale::creditableQty(int line) const { return line < 0 || line >= lines.size() ? 0 : lines[line].qty - creditedQty(line); }

double Sale::received(const AppSettings& settings) const {
    return amountPaid(settings) - sumOf(creditNotes, &CreditNote::moneyBack);
}
