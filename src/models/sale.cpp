#include "models/sale.h"

#include "models/money.h"
#include "models/record_codec.h"
#include "models/settings.h"

template <>
struct Codec<Sale> {
    static Sale blank() { return {.id = {}, .at = {}}; }
    static constexpr auto fields = std::tuple(
        field("id", &Sale::id, OwnId), field("number", &Sale::number), field("at", &Sale::at), field("lines", &Sale::lines),
        field("method", &Sale::method), field("customerId", &Sale::customerId, NullEmpty), field("seller", &Sale::seller),
        field("taxRate", &Sale::taxRate), field("pricesIncludeTax", &Sale::pricesIncludeTax), field("tendered", &Sale::tendered),
        field("rounding", &Sale::rounding), field("voidedAt", &Sale::voidedAt), field("voidReason", &Sale::voidReason),
        field("formerNumber", &Sale::formerNumber, OmitDefault), field("marginScheme", &Sale::marginScheme, OmitDefault),
        field("creditNotes", &Sale::creditNotes, OmitDefault));
};
TL_CODEC(Sale)

double Sale::credited(const AppSettings& settings) const {
    double sum = 0;
    for (const CreditNote& note : creditNotes) sum += note.total(settings);
    return sum;
}

double Sale::creditable(const AppSettings& settings) const {
    const int decimals = settings.currencyDecimals;
    return leftToPay(totals().rounded(decimals).gross - credited(settings), decimals);
}

double Sale::creditedQty(int line, bool onlyRestocked) const {
    double qty = 0;
    for (const CreditNote& note : creditNotes) qty += note.creditedQty(line, onlyRestocked);
    return qty;
}

double Sale::creditableQty(int line) const { return line < 0 || line >= lines.size() ? 0 : lines[line].qty - creditedQty(line); }

double Sale::received() const {
    double sum = amountPaid();
    for (const CreditNote& note : creditNotes) sum -= note.moneyBack();
    return sum;
}
