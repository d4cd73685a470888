#include <QLineEdit>

#include "models/format.h"
#include "ui/counter/counter.h"
#include "ui/counter/panels.h"
#include "ui/counter/parts.h"
#include "ui/kit/keys.h"
#include "ui/pages.h"
#include "ui/shared/staff_lock.h"

namespace ui {
namespace {

constexpr int mostShown = 40;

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

ProductsPanel::ProductsPanel(std::shared_ptr<Till> till) : m_till(std::move(till)) {
    connect(&m_query, &TextValue::changed, this, [this] {
        rebuild();
        // Else the matches would lie behind the ways to pay.
        if (!m_query.isBlank() && !hasRoomBeside(this)) ui::reveal(this);
    });
    connect(m_till.get(), &Till::changed, this, &Screen::rebuild);
    connect(m_till.get(), &Till::sold, this, [this] {
        m_query.clear();  // the next customer sees what there is
        m_query.focus();
    });
    connect(m_till.get(), &Till::productsWanted, this, &ProductsPanel::goOnSearching);
    onScan({.take = [this](const QString& code) { scan(code); }, .knows = isCounterCode});
}

QStringList ProductsPanel::found() {
    const auto isA = [](ItemKind kind) { return [kind](const PriceItem& item) { return item.kind == kind; }; };
    return m_search.find(m_query.text(), isA(ItemKind::part)) + m_search.find(m_query.text(), isA(ItemKind::service));
}

View ProductsPanel::build() {
    const QStringList products = found();
    const auto more = [&] { return dim(tr("{count} more: search to narrow down", {{"count", products.size() - mostShown}})); };
    const Action toList = products.isEmpty() ? Action() : Action([this] { move(0); });
    const Action toPayment = m_till->isEmpty() ? Action() : Action([this] { emit m_till->paymentWanted(); });
    const auto lostCard = [this] {
        return IconButton{"print", tr("Print a lost gift card again"), [this] { return reprintGiftCard(this); }, color::dim};
    };
    return titledPanel(
        tr("Products and services"),
        Row{{TextButton{tr("Sell a gift card"), [this] { return sellGiftCard(this); }, "card_giftcard"},
             when(!store().giftCards().isEmpty() && store().can(Permission::refunds), lostCard),
             TextButton{tr("Custom item"), [this] { addCustomItem(); }, "add"}},
            0},
        {Keys{Field{.value = &m_query,
                    .label = {},
                    .hint = tr("Search name or SKU"),
                    .icon = "search",
                    .onSubmit = [this] { submit(); },
                    .autofocus = true},
              {{Qt::Key_Down, toList}, {Qt::Key_Tab, toPayment}}},
         products.isEmpty() ? nothingFound() : list(products.mid(0, mostShown)), when(products.size() > mostShown, more)});
}

View ProductsPanel::nothingFound() {
    if (!store().items().isEmpty()) return dim(tr("No matches."));
    return Column{{dim(tr("Add the accessories you sell to the price list, or sell a custom item.")),
                   OutlinedButton{tr("New item"), [this] { return newItem(); }, "add"}},
                  12};
}

View ProductsPanel::list(const QStringList& products) {
    const auto rowOf = [this](const QString& id) { return row(*store().item(id)); };
    return Keys{
        Column{each(products, rowOf), 2},
        {{Qt::Key_Down, [this] { move(1); }}, {Qt::Key_Up, [this] { move(-1); }}, {Qt::Key_Return, [this] { add(m_marked); }}},
        tr("Products and services"),
        !products.contains(m_marked)}
        .key("products");
}

View ProductsPanel::row(const PriceItem& product) {
    const bool isPart = product.kind == ItemKind::part;
    const auto stock = [&] {
        return Text{stockText(std::max(0, product.stock)), type::small, product.lowStock() ? color::error : color::dim};
    };
    const View content =
        Row{{Icon{isPart ? "inventory_2" : "build", 20, color::dim},
             Column{{Text{product.name, type::label, color::text, 2}, when(product.stocked(), stock)}, 2}.expand(),
             Text{fmtUnitPrice(product.price), type::label.bold()}, Icon{"add", 20, color::dim}},
            12}
            .pad(10, 8, 10, 8);
    const auto choose = [this, id = product.id] {
        add(id);
        goOnSearching();
    };
    return ProductRow{{content, choose, product.name, 10, product.id == m_marked}}.key(product.id);
}

/// The next search begins there. The page stays where it is: what was clicked, or lies there by now, may be clicked again.
void ProductsPanel::goOnSearching() {
    auto* search = findChild<QLineEdit*>();
    Navigator::of(this).giveFocus(search);
    search->selectAll();
}

void ProductsPanel::move(int step) {
    const QStringList products = found().mid(0, mostShown);
    if (products.isEmpty()) return;
    const qsizetype now = products.indexOf(m_marked);
    m_marked = products[now < 0 ? 0 : std::clamp<qsizetype>(now + step, 0, products.size() - 1)];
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

/// Whatever has the focus at the counter: what was scanned is sold.
Flow ProductsPanel::scan(QString code) {
    if (isItemCode(code)) {
        const PriceItem* product = co_await itemOfCode(this, code);
        if (!product) co_return;
        const QString told = product->name + " · " + fmtUnitPrice(product->price);
        if (found().isEmpty()) m_query.clear();  // a code that nobody knew
        add(product->id);
        if (!hasRoomBeside(this)) snack(this, told);  // the basket is out of sight
    } else if (!tellGiftCard(code)) {
        m_query.setText(code);  // what has a longer number is found, but isn't it
        m_query.focusAll();
        snack(this, code + ": " + tr("No matches."));
    }
}

/// What is left on it; false when the code is of none.
bool ProductsPanel::tellGiftCard(const QString& code) {
    const QString told = aboutGiftCard(code);
    if (told.isEmpty()) return false;
    snack(this, {.text = told, .seconds = 10});
    return true;
}

/// Enter in the search field.
Flow ProductsPanel::submit() {
    if (m_query.isBlank()) co_return;
    const QStringList matches = found();
    const PriceItem* product = isItemCode(m_query.text()) ? co_await itemOfCode(this, m_query.text())
                               : matches.size() == 1      ? store().item(matches.first())
                                                          : nullptr;
    if (product) {
        m_query.clear();
        add(product->id);
    } else if (matches.isEmpty()) {
        tellGiftCard(m_query.text());
    }
    // A code that nobody knows stays to be seen, and gives way to what is typed next.
    matches.isEmpty() ? m_query.focusAll() : m_query.focus();
}

Flow ProductsPanel::addCustomItem() {
    const std::optional<LineItem> item =
        co_await showLineItemDialog(this, tr("Custom item"), store().settings().pricesIncludeTax);
    if (!item || !maySell(this, *item)) co_return;
    m_till->add(*item);
    goOnSearching();
}

Task<> ProductsPanel::newItem() {
    if (allowed(this, Permission::prices)) co_await showPriceItemDialog(this);
}

}  // namespace ui
