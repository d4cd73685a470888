#include "models/used_device.h"

#include "models/record_codec.h"

template <>
struct Codec<UsedDevice> {
    static UsedDevice blank() { return {.id = {}, .boughtAt = {}}; }
    static constexpr auto fields = std::tuple(
        field("id", &UsedDevice::id, OwnId), field("sellerId", &UsedDevice::sellerId), field("deviceId", &UsedDevice::deviceId),
        field("price", &UsedDevice::price), field("method", &UsedDevice::method, BuiltInName),
        field("idDocument", &UsedDevice::idDocument), field("signature", &UsedDevice::signature, OmitDefault | Media),
        field("purchaseId", &UsedDevice::purchaseId, OmitDefault), field("askingPrice", &UsedDevice::askingPrice, OmitDefault),
        field("saleId", &UsedDevice::saleId, OmitDefault), field("soldPrice", &UsedDevice::soldPrice, OmitDefault),
        field("soldAt", &UsedDevice::soldAt, OmitDefault), field("by", &UsedDevice::by, OmitDefault),
        field("boughtAt", &UsedDevice::boughtAt), field("soldTaxRate", &UsedDevice::soldTaxRate, OmitDefault),
        field("undoneAt", &UsedDevice::undoneAt, OmitDefault));
};
TL_CODEC(UsedDevice)
