#include "models/format.h"
#include "ui/pages.h"
#include "ui/shared/item_search.h"
#include "ui/shared/shop.h"

namespace ui {
namespace {

class PriceItemPicker : public ShopScreenOf<ScreenWith<QString>> {
public:
    explicit PriceItemPicker(std::optional<DeviceType> deviceType) : m_deviceType(deviceType) {
        connect(&m_query, &TextValue::changed, this, &Screen::rebuild);
        onScan({.take =
                    [this](const QString& code) {
                        const PriceItem* item = store().itemByCode(code);
                        item ? finish(item->id) : m_query.setText(code);
                    },
                .knows = [](const QString& code) { return store().itemByCode(code) != nullptr; }});
    }

protected:
    View build() override;

private:
    QStringList found();
    void takeOnlyMatch();
    View row(const PriceItem& item);
    View nothingFound();
    Flow addItem();

    const std::optional<DeviceType> m_deviceType;
    TextValue m_query;
    ItemSearch m_search{{&PriceItem::name, &PriceItem::sku, &PriceItem::supplier}};
};

View PriceItemPicker::build() {
    const QStringList ids = found();
    const auto rowOf = [this](const QString& id) -> View {
        const PriceItem* item = store().item(id);
        return item ? row(*item).key(id) : View(Column{});
    };
    const View list = ids.isEmpty() ? nothingFound() : Scroll{lazyRows(ids, rowOf, 56, 2)};
    return DialogFrame{tr("Add from price list"),
                       Column{{Field{.value = &m_query,
                                     .label = {},
                                     .hint = tr("Search"),
                                     .icon = "search",
                                     .onSubmit = [this] { takeOnlyMatch(); },
                                     .autofocus = true},
                               View(list).expand()},
                              12}
                           .height(qBound(260, window()->height() - 240, 460)),
                       {TextButton{tr("Cancel"), [this] { close(); }}},
                       480};
}

/// Those made for this kind of device, then those for any, then the others.
QStringList PriceItemPicker::found() {
    const auto rankOf = [this](const PriceItem& item) { return item.deviceType == m_deviceType ? 0 : item.deviceType ? 2 : 1; };
    QStringList ids;
    for (const int rank : {0, 1, 2})
        ids += m_search.find(m_query.text(), [&](const PriceItem& item) { return rankOf(item) == rank; });
    return ids;
}

void PriceItemPicker::takeOnlyMatch() {
    const QStringList matches = found();
    if (matches.size() == 1) finish(matches.first());
}

View PriceItemPicker::row(const PriceItem& item) {
    const bool isOut = item.stocked() && item.stock < 1;
    QStringList details{item.deviceType ? label(*item.deviceType) : tr("Any device")};
    if (item.stocked()) details << (isOut ? tr("out of stock") : tr("{count} in stock", {{"count", item.stock}}));
    const ItemMark mark = markOf(item.kind);
    const View content = Row{{Icon{mark.icon, 20, mark.color},
                              Column{{oneLine(item.name, type::label),
                                      oneLine(details.join(" · "), type::small, isOut ? color::error : color::dim)},
                                     2}
                                  .expand(),
                              Text{fmtUnitPrice(item.price), type::label}},
                             12}
                             .pad(10, 8, 10, 8);
    return Clickable{content, [this, id = item.id] { finish(id); }, item.name, 10};
}

View PriceItemPicker::nothingFound() {
    const QString why = store().items().isEmpty() ? tr("Your price list is empty.") : tr("No matches.");
    const auto add = [this] { return OutlinedButton{tr("New item"), [this] { addItem(); }, "add"}.align(Qt::AlignHCenter); };
    return Column{{Text{why, type::body, color::dim}.align(Qt::AlignHCenter), when(store().can(Permission::prices), add)},
                  12,
                  Cross::Fill,
                  Spread::Center};
}

Flow PriceItemPicker::addItem() {
    const Alive here(this);
    const std::optional<QString> added = co_await showPriceItemDialog(this);
    if (added && here) finish(*added);
}

}  // namespace

Task<std::optional<QString>> pickPriceItem(QWidget* from, std::optional<DeviceType> deviceType) {
    co_return co_await showDialog<PriceItemPicker>(from, deviceType);
}

}  // namespace ui
