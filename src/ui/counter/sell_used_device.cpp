#include "models/format.h"
#include "ui/counter/counter.h"
#include "ui/counter/parts.h"
#include "ui/counter/used_devices.h"
#include "ui/shared/cash_field.h"
#include "ui/shared/common.h"
#include "ui/shared/shop.h"

namespace ui {
namespace {

/// Sells a device that the shop bought in; gives the sale's id.
class SellUsedDialog : public ScreenWith<QString> {
public:
    explicit SellUsedDialog(const UsedDevice& used)
        : m_usedId(used.id), m_bought(used.price), m_price(used.askingPrice > 0 ? fmtNum(used.askingPrice) : QString()) {
        connect(&m_price, &TextValue::changed, this, &Screen::rebuild);
    }

protected:
    View build() override;

private:
    double price() const { return typedAmount(m_price); }
    void sell();

    const QString m_usedId;
    const double m_bought;
    const QString m_saleId = newId();  // a second click sells nothing more
    TextValue m_price;
    QString m_method = moneyMethods().value(0);
};

View SellUsedDialog::build() {
    const bool isReady = price() > 0 && !m_method.isEmpty();
    return DialogFrame{
        tr("Sell used device"),
        Column{{Field{.value = &m_price,
                      .label = tr("Price ({currency})", {{"currency", store().settings().currency}}),
                      .input = Input::Number,
                      .help = tr("Bought for {amount}", {{"amount", fmtMoney(m_bought)}}),
                      .autofocus = true},
                methodPicker(this, m_method, moneyMethods())},
               12},
        {TextButton{tr("Cancel"), [this] { close(); }}, Button{tr("Sell"), isReady ? Action([this] { sell(); }) : Action()}},
        440};
}

void SellUsedDialog::sell() {
    const UsedDevice* used = store().usedDevices().find(m_usedId);
    if (!used || (!used->inStock() && used->saleId != m_saleId)) return snack(this, tr("This device is already sold"));
    finish(store().sellUsedDevice(m_usedId, m_method, price(), m_saleId).id);
}

}  // namespace

Task<> sellUsedDevice(Caller from, QString usedDeviceId) {
    const UsedDevice* used = store().usedDevices().find(usedDeviceId);
    if (!used) co_return;
    const std::optional<QString> saleId = co_await showDialog<SellUsedDialog>(from, *used);
    if (saleId) co_await showSaleDone(from, *saleId);
}

}  // namespace ui
