#include "models/format.h"
#include "models/regions.h"
#include "store/shop_errors.h"
#include "ui/counter/counter.h"
#include "ui/counter/parts.h"
#include "ui/counter/used_devices.h"
#include "ui/shared/shop.h"
#include "util/joined.h"

namespace ui {

Task<> sellUsedDevice(Caller from, QString usedDeviceId) {
    const UsedDevice* used = store().usedDevices().find(usedDeviceId);
    if (!used) co_return;
    const auto sell = [usedDeviceId, id = newId()](const QString& method, double price) {
        const UsedDevice* used = store().usedDevices().find(usedDeviceId);
        if (!used || (!used->inStock() && used->saleId != id)) throw ShopError(::tr("This device is already sold"));
        return store().sellUsedDevice(usedDeviceId, method, price, id).id;
    };
    const Device* device = store().device(used->deviceId);
    const QString boughtFor = ::tr("Bought for {amount}", {{"amount", fmtMoney(used->price)}});
    const AppSettings& settings = store().settings();
    const auto total = [](double price) {
        const AppSettings& settings = store().settings();
        return store().payable(Totals::of(false, price, settings.taxRate).gross);
    };
    const bool addsTax = !hasVat(settings.countryCode) && !settings.pricesIncludeTax && settings.taxRate > 0;
    const std::optional<QString> saleId =
        co_await sellSingly(from, {.title = ::tr("Sell used device"),
                                   .label = ::tr("Price ({currency})", {{"currency", settings.currency}}),
                                   .price = used->askingPrice > 0 ? fmtNum(used->askingPrice) : QString(),
                                   .help = device ? joined({device->title(), device->serial, boughtFor}) : boughtFor,
                                   .button = ::tr("Sell"),
                                   .sell = sell,
                                   .total = addsTax ? total : std::function<double(double)>()});
    if (saleId) co_await showSaleDone(from, *saleId);
}

}  // namespace ui
