#include "models/stock.h"

#include "models/record_codec.h"
#include "util/numbers.h"

template <>
struct Codec<PriceItem> {
    static PriceItem blank() { return {.id = {}}; }
    static constexpr auto fields = std::tuple(
        field("id", &PriceItem::id, OwnId), field("kind", &PriceItem::kind), field("name", &PriceItem::name),
        field("sku", &PriceItem::sku), field("deviceType", &PriceItem::deviceType), field("price", &PriceItem::price),
        field("cost", &PriceItem::cost), field("trackStock", &PriceItem::trackStock), field("stock", &PriceItem::stock, AddsUp),
        field("minStock", &PriceItem::minStock), field("supplier", &PriceItem::supplier),
        field("notes", &PriceItem::notes, KeepsBoth), field("barcode", &PriceItem::barcode),
        field("location", &PriceItem::location), field("counted", &PriceItem::counted, OmitDefault | AddsUp),
        field("stocktake", &PriceItem::stocktake, OmitDefault));
    static void finish(PriceItem& item, const boost::json::object& object) {
        // A type that this version does not know is not the same as no type.
        if (!item.deviceType && !models::isMissing(object.if_contains("deviceType"))) item.deviceType = DeviceType::other;
    }
};
TL_CODEC(PriceItem)

template <>
struct Codec<Purchase> {
    static Purchase blank() { return {.id = {}, .date = {}, .category = ExpenseCategory::other, .createdAt = {}}; }
    static constexpr auto fields =
        std::tuple(field("id", &Purchase::id, OwnId), field("date", &Purchase::date), field("supplier", &Purchase::supplier),
                   field("reference", &Purchase::reference), field("category", &Purchase::category),
                   field("lines", &Purchase::lines), field("currency", &Purchase::currency), field("rate", &Purchase::rate),
                   field("taxRate", &Purchase::taxRate), field("amountsIncludeTax", &Purchase::amountsIncludeTax),
                   field("method", &Purchase::method, BuiltInName), field("photo", &Purchase::photo, NullEmpty | Media),
                   field("notes", &Purchase::notes), field("by", &Purchase::by), field("createdAt", &Purchase::createdAt),
                   field("paidAt", &Purchase::paidAt, OmitDefault));
};
TL_CODEC(Purchase)

template <>
struct Codec<OrderLine> {
    static OrderLine blank() { return {}; }
    static constexpr auto fields = std::tuple(
        field("itemId", &OrderLine::itemId, OmitDefault | LooseKey), field("description", &OrderLine::description, LooseKey),
        field("sku", &OrderLine::sku), field("qty", &OrderLine::qty), field("received", &OrderLine::received, AddsUp),
        field("unitCost", &OrderLine::unitCost));
};
TL_CODEC(OrderLine)

template <>
struct Codec<PurchaseOrder> {
    static PurchaseOrder blank() { return {.id = {}, .createdAt = {}}; }
    static constexpr auto fields = std::tuple(
        field("id", &PurchaseOrder::id, OwnId), field("number", &PurchaseOrder::number),
        field("supplier", &PurchaseOrder::supplier), field("supplierEmail", &PurchaseOrder::supplierEmail),
        field("status", &PurchaseOrder::status), field("lines", &PurchaseOrder::lines),
        field("notes", &PurchaseOrder::notes, KeepsBoth), field("by", &PurchaseOrder::by),
        field("createdAt", &PurchaseOrder::createdAt), field("sentAt", &PurchaseOrder::sentAt, OmitDefault),
        field("expectedAt", &PurchaseOrder::expectedAt, OmitDefault), field("purchaseIds", &PurchaseOrder::purchaseIds));
    static void finish(PurchaseOrder& order, const boost::json::object&) {
        // Each of two PCs may have booked a part of what was left; and an earlier version took a corrected delivery for none.
        if (isOpen(order.status) && !order.purchaseIds.isEmpty() && order.outstanding() == 0)
            order.status = OrderStatus::received;
    }
};
TL_CODEC(PurchaseOrder)

int PriceItem::sinceCount(int units, qint64 then) const { return toInt(double(units + byDocuments() - then)); }

void PriceItem::recount(int units) {
    counted = toInt(double(units - byDocuments()));
    stock = units;
}

LineItem PriceItem::asLine(double qty) const {
    return {
        .description = name, .qty = qty, .unitPrice = price, .isPart = kind == ItemKind::part, .itemId = id, .unitCost = cost};
}

Totals Purchase::local() const {
    Totals local = totals();
    for (double* amount : {&local.net, &local.tax, &local.gross}) *amount = inShopCurrency(*amount);
    return local;
}

int PurchaseOrder::outstanding() const {
    qint64 units = 0;
    for (const OrderLine& line : lines) units += std::max<qint64>(qint64(line.qty) - line.received, 0);
    return int(std::min<qint64>(units, std::numeric_limits<int>::max()));
}
