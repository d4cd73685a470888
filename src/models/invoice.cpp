#include "models/invoice.h"

#include "models/record_codec.h"

template <>
struct Codec<CombinedInvoice> {
    static CombinedInvoice blank() { return {.id = {}, .date = {}}; }
    static constexpr auto fields =
        std::tuple(field("id", &CombinedInvoice::id, OwnId), field("number", &CombinedInvoice::number),
                   field("customerId", &CombinedInvoice::customerId), field("jobIds", &CombinedInvoice::jobIds),
                   field("date", &CombinedInvoice::date), field("dueDays", &CombinedInvoice::dueDays));
};
TL_CODEC(CombinedInvoice)

template <>
struct Codec<GiftCard> {
    static GiftCard blank() { return {.id = {}, .issuedAt = {}}; }
    static constexpr auto fields =
        std::tuple(field("id", &GiftCard::id, OwnId), field("code", &GiftCard::code), field("amount", &GiftCard::amount),
                   field("balance", &GiftCard::balance, AddsUp), field("issuedAt", &GiftCard::issuedAt),
                   field("expires", &GiftCard::expires), field("method", &GiftCard::method, BuiltInName),
                   field("seller", &GiftCard::seller, OmitDefault));
    static void finish(GiftCard& card, const boost::json::object& object) {
        if (!models::moment(object.if_contains("expires"))) card.expires = GiftCard::lastDay(card.issuedAt);
    }
};
TL_CODEC(GiftCard)
