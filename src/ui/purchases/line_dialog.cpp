#include "ui/purchases/line_dialog.h"

#include "ui/kit/into.h"
#include "ui/shared/item_search.h"
#include "ui/shared/record_form.h"
#include "ui/shared/shop.h"

namespace ui {
namespace {

class PurchaseLineDialog : public ShopScreenOf<ScreenWith<LineItem>> {
public:
    PurchaseLineDialog(bool includesTax, std::optional<LineItem> existing)
        : m_includesTax(includesTax), m_isNew(!existing), m_shown(existing.value_or(LineItem{.qty = 1})) {
        // Less than none go back to the supplier.
        m_qty.rule = [](const QString& quantity) { return parseNum(quantity) < 0 ? QString() : aboveNothing(quantity); };
        const auto take = [this](const PriceItem& item) {
            m_itemId = item.id;
            rebuild();
        };
        onScan(scannedItems(this, take, [](const PriceItem& item) { return item.kind == ItemKind::part; }));
    }

protected:
    View build() override;

private:
    void save();

    const bool m_includesTax, m_isNew;
    const LineItem m_shown;
    TextValue m_description{m_shown.description};
    NumberValue m_qty{m_shown.qty}, m_price{m_shown.unitPrice, m_isNew ? QString() : fmtNum(m_shown.unitPrice)};
    QString m_itemId = m_shown.itemId;
};

View PurchaseLineDialog::build() {
    const TextValues tax{{"tax", store().settings().taxLabel()}};
    Options<QString> parts{{QString(), tr("Not a stock item")}};
    for (const PriceItem* item : store().itemsSorted())
        if (item->kind == ItemKind::part) parts.emplace_back(item->id, item->name);
    const QString priceLabel = m_includesTax ? tr("Price per unit incl. {tax}", tax) : tr("Price per unit excl. {tax}", tax);
    return DialogFrame{m_isNew ? tr("Add line") : tr("Edit line"),
                       Column{{Field{.value = &m_description, .label = tr("Description"), .autofocus = m_isNew},
                               Row{{Field{.value = &m_qty, .label = tr("Quantity"), .input = Input::Number}.expand(1),
                                    Field{.value = &m_price, .label = priceLabel, .input = Input::Number}.expand(2)},
                                   12,
                                   Cross::Start},
                               Picker<QString>{tr("Into stock (price-list part)"), m_itemId, parts, into(this, m_itemId)}},
                              12},
                       {TextButton{tr("Cancel"), [this] { close(); }}, Button{tr("Save"), [this] { save(); }}},
                       440};
}

void PurchaseLineDialog::save() {
    const PriceItem* item = store().item(m_itemId);
    LineItem line = m_shown;
    if (m_description.text() != m_shown.description) line.description = m_description.trimmed();
    if (line.description.trimmed().isEmpty() && item) line.description = item->name;
    if (line.description.trimmed().isEmpty()) return m_description.setError(tr("Required"));
    if (!m_qty.check()) return m_qty.focus();
    line.qty = m_qty.number();
    line.unitPrice = m_price.number();
    line.itemId = m_itemId;
    line.isPart = !m_itemId.isEmpty();
    finish(line);
}

}  // namespace

Task<std::optional<LineItem>> showPurchaseLineDialog(Caller from, bool includesTax, std::optional<LineItem> existing) {
    co_return co_await showDialog<PurchaseLineDialog>(from, includesTax, existing);
}

}  // namespace ui
