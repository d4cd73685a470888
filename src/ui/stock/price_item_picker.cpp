#include "models/format.h"
#include "ui/pages.h"
#include "ui/shared/item_search.h"
#include "ui/shared/search_picker.h"

namespace ui {
namespace {

class PriceItemPicker : public SearchPicker {
public:
    PriceItemPicker(std::optional<DeviceType> deviceType, Options<QString> others)
        : SearchPicker({.title = tr("Add from price list"), .hint = tr("Search"), .width = 480}),
          m_deviceType(deviceType),
          m_others(std::move(others)) {
        onScan({.take = [this](const QString& code) { takeScanned(code); }, .knows = isItemCode});
    }
    /// One of a few. What is scanned meanwhile would be lost, so the user is told.
    explicit PriceItemPicker(QStringList itemIds)
        : SearchPicker({.title = tr("Which one is it?"),
                        .hint = tr("Search"),
                        .width = 480,
                        .height = qMin(460, int((60 + 66 * itemIds.size()) * textScale()))}),
          m_among(std::move(itemIds)) {
        onScan({.take = [this](const QString&) { snack(this, tr("No code can be scanned here.")); }, .knows = isItemCode});
    }

protected:
    QStringList found(const QString& query) override;
    View row(const QString& id) override;
    View nothingFound() override;
    View otherWay() override;

private:
    Flow takeScanned(QString code);
    Flow addItem();

    const std::optional<DeviceType> m_deviceType;
    const Options<QString> m_others;
    const QStringList m_among;  ///< empty: all
    ItemSearch m_search{{&PriceItem::name, &PriceItem::sku, &PriceItem::supplier}};
};

/// Those made for this kind of device, then those for any, then the others.
QStringList PriceItemPicker::found(const QString& query) {
    const auto rankOf = [this](const PriceItem& item) { return item.deviceType == m_deviceType ? 0 : item.deviceType ? 2 : 1; };
    QStringList ids;
    for (const int rank : {0, 1, 2})
        ids += m_search.find(query, [&](const PriceItem& item) {
            return rankOf(item) == rank && (m_among.isEmpty() || m_among.contains(item.id));
        });
    return ids;
}

View PriceItemPicker::row(const QString& id) {
    const PriceItem* const found = store().item(id);
    if (!found) return Column{};
    const PriceItem& item = *found;
    const bool isOut = item.stocked() && item.stock < 1;
    QStringList details{item.deviceType ? label(*item.deviceType) : tr("Any device")};
    if (item.stocked()) details << stockText(std::max(0, item.stock));
    const ItemMark mark = markOf(item.kind);
    const View content = Row{{Icon{mark.icon, 20, mark.color},
                              Column{{Text{item.name, type::label, color::text, 2},
                                      oneLine(details.join(" · "), type::small, isOut ? color::error : color::dim)},
                                     2}
                                  .expand(),
                              Text{fmtUnitPrice(item.price), type::label}},
                             12}
                             .pad(10, 8, 10, 8);
    return Clickable{content, [this, id] { finish(id); }, item.name, 10};
}

View PriceItemPicker::nothingFound() {
    const QString why = store().items().isEmpty() ? tr("Your price list is empty.") : tr("No matches.");
    const auto add = [this] { return OutlinedButton{tr("New item"), [this] { addItem(); }, "add"}.align(Qt::AlignHCenter); };
    return Column{{Text{why, type::body, color::dim}.align(Qt::AlignHCenter), when(store().can(Permission::prices), add)},
                  12,
                  Cross::Fill,
                  Spread::Center};
}

View PriceItemPicker::otherWay() {
    return Views{each(m_others, [this](const std::pair<QString, QString>& other) {
        return TextButton{other.second, [this, way = other.first] { finish(way); }};
    })};
}

Flow PriceItemPicker::takeScanned(QString code) {
    if (!isItemCode(code)) co_return m_query.setText(code);
    if (const PriceItem* item = co_await itemOfCode(this, code)) finish(item->id);
}

Flow PriceItemPicker::addItem() {
    // What is bought, for no device in particular, is a part.
    const ItemKind kind = m_deviceType ? ItemKind::service : ItemKind::part;
    const std::optional<QString> added = co_await showPriceItemDialog(this, {}, kind);
    if (added) finish(*added);
}

}  // namespace

Task<std::optional<QString>> pickPriceItem(Caller from, std::optional<DeviceType> deviceType, Options<QString> others) {
    co_return co_await showDialog<PriceItemPicker>(from, deviceType, others);
}

Task<std::optional<QString>> pickItemOf(Caller from, QStringList itemIds) {
    co_return co_await showDialog<PriceItemPicker>(from, itemIds);
}

}  // namespace ui
