#include "models/format.h"
#include "ui/counter/panels.h"
#include "ui/counter/parts.h"
#include "ui/kit/keys.h"
#include "ui/pages.h"

namespace ui {
namespace {

constexpr int mostShown = 40;

QStringList searchedTexts(const PriceItem& item) { return {item.name, item.sku, item.supplier, item.barcode}; }

/// The list has the keys, not its rows: forty stops for Tab help nobody.
struct ProductRow {
    Clickable row;
    using Widget = ClickableWidget;
    void update(ClickableWidget& w) const {
        row.update(w);
        w.setFocusPolicy(Qt::NoFocus);
    }
    UI_MODIFIERS
};

}  // namespace

ProductsPanel::ProductsPanel(std::shared_ptr<Till> till) : m_till(std::move(till)), m_search(searchedTexts) {
    connect(&m_query, &TextValue::changed, this, &Screen::rebuild);
    connect(m_till.get(), &Till::sold, &m_query, &TextValue::focus);  // for the next scan
}

QList<const PriceItem*> ProductsPanel::found() {
    if (m_search.follow(store().items())) {
        const Records<PriceItem>& items = m_search.records();
        std::vector<std::tuple<bool, QString, int>> order;
        for (int i = 0; i < items.size(); ++i)
            order.emplace_back(items.at(i).kind == ItemKind::service, items.at(i).name.toLower(), i);
        std::ranges::sort(order);
        m_order.clear();
        for (const auto& [isService, name, place] : order) m_order << place;
    }
    const QString query = m_query.trimmed().toLower();
    QList<const PriceItem*> found;
    for (const int place : m_order)
        if (m_search.matches(place, query)) found << &m_search.records().at(place);
    return found;
}

View ProductsPanel::build() {
    const QList<const PriceItem*> products = found();
    const auto dim = [](const QString& text) { return Text{text, type::small, color::dim}; };
    const auto none = [&] {
        return dim(store().items().isEmpty() ? tr("Add the accessories you sell to the price list, or sell a custom item.")
                                             : tr("No matches."));
    };
    const auto more = [&] {
        return dim(tr("{count} more: search to narrow down", {{"count", products.size() - mostShown}}));
    };
    const Action toList = products.isEmpty() ? Action() : Action([this] { move(0); });
    return titledPanel(
        tr("Products and services"), TextButton{tr("Custom item"), [this] { addCustomItem(); }, "add"},
        {Keys{Field{.value = &m_query,
                    .label = {},
                    .hint = tr("Search name or SKU"),
                    .icon = "search",
                    .onSubmit = [this] { submit(); },
                    .autofocus = true},
              {{Qt::Key_Down, toList}}},
         products.isEmpty() ? View(none()) : list(products.mid(0, mostShown)), when(products.size() > mostShown, more)});
}

View ProductsPanel::list(const QList<const PriceItem*>& products) {
    const bool isMarked = std::ranges::find(products, m_marked, &PriceItem::id) != products.end();
    return Keys{Column{each(products, [this](const PriceItem* product) { return row(*product); }), 2},
                {{Qt::Key_Down, [this] { move(1); }},
                 {Qt::Key_Up, [this] { move(-1); }},
                 {Qt::Key_Return, [this] { add(m_marked); }}},
                tr("Products and services"),
                !isMarked}
        .key("products");
}

View ProductsPanel::row(const PriceItem& product) {
    const bool isPart = product.kind == ItemKind::part;
    const auto stock = [&] {
        return Text{product.stock > 0 ? tr("{count} in stock", {{"count", product.stock}}) : tr("Out of stock"), type::small,
                    product.lowStock() ? color::error : color::dim};
    };
    const View content = Row{{Icon{isPart ? "inventory_2" : "build", 20, color::dim},
                              Column{{oneLine(product.name, type::label), when(product.stocked(), stock)}, 2}.expand(),
                              Text{fmtMoney(product.price), type::label.bold()}, Icon{"add", 20, color::dim}},
                             12}
                             .pad(10, 8, 10, 8);
    return ProductRow{{content, [this, id = product.id] { add(id); }, product.name, 10, product.id == m_marked}}.key(
        product.id);
}

void ProductsPanel::move(int step) {
    const QList<const PriceItem*> products = found().mid(0, mostShown);
    if (products.isEmpty()) return;
    const auto marked = std::ranges::find(products, m_marked, &PriceItem::id);
    const qsizetype now = marked - products.begin();
    const bool isNew = marked == products.end();
    m_marked = products[isNew ? 0 : std::clamp<qsizetype>(now + step, 0, products.size() - 1)]->id;
    rebuild();
    focusIn("products");
    reveal(m_marked);
}

void ProductsPanel::add(const QString& productId) {
    const PriceItem* product = store().item(productId);
    if (!product) return;
    m_till->add(*product);
    if (product->stocked() && product->stock <= 0)
        snack(this, tr("{name} shows 0 in stock. Check the price list count.", {{"name", product->name}}));
}

/// Enter in the search field, which also ends each scan.
void ProductsPanel::submit() {
    if (m_query.isBlank()) return;
    const PriceItem* product = store().itemByCode(m_query.text());
    const QList<const PriceItem*> matches = found();
    if (!product && matches.size() == 1) product = matches.first();
    if (product) {
        const QString id = product->id;
        m_query.clear();
        add(id);
    }
    // A code that nobody knows stays to be seen, and gives way to the next scan.
    matches.isEmpty() ? m_query.focusAll() : m_query.focus();
}

Flow ProductsPanel::addCustomItem() {
    const std::shared_ptr<Till> till = m_till;
    const Alive here(this);
    const std::optional<LineItem> item = co_await showLineItemDialog(this, store().settings().pricesIncludeTax);
    if (item && here) till->add(*item);
}

}  // namespace ui
