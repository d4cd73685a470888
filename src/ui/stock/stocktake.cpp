#include "ui/stock/stocktake.h"

#include <QElapsedTimer>

#include "ui/shared/common.h"
#include "ui/shared/record_form.h"
#include "ui/shared/shop.h"
#include "ui/stock/item_search.h"

namespace ui {
namespace {

/// What was counted of one item. A scanner types into whatever field has the cursor, far faster than
/// a person: what it typed here is a code, and no part of the count.
class CountValue : public TextValue {
public:
    CountValue() { connect(this, &TextValue::changed, this, &CountValue::note); }

    std::optional<int> count() const {
        bool isWhole = false;
        const int count = trimmed().toInt(&isWhole);
        return isWhole ? std::optional(count) : std::nullopt;
    }
    /// The code that was just scanned into this field, which it gives back; empty: the count was typed.
    QString takeScan() {
        constexpr int leastCode = 4;
        const QString typed = text().startsWith(m_before) ? text().mid(m_before.size()) : text();
        if (typed.size() < leastCode) return {};
        setText(m_before);
        return typed;
    }

private:
    void note(const QString& text) {
        constexpr int betweenScannedKeys = 80;  // ms
        if (!m_sinceKey.isValid() || m_sinceKey.elapsed() > betweenScannedKeys) m_before = m_last;
        m_sinceKey.start();
        m_last = text;
    }

    QString m_before, m_last;  // the text before the keys that came at a scanner's pace, and with them
    QElapsedTimer m_sinceKey;
};

/// A field whose name, for those who do not see it, is the item's.
struct CountField {
    Field field;
    QString item;
    using Widget = FieldWidget;
    void update(FieldWidget& w) const {
        field.update(w);
        w.editor()->setAccessibleName(item);
    }
    UI_MODIFIERS
};

class Stocktake : public ShopScreen {
public:
    Stocktake() {
        connect(&m_query, &TextValue::changed, this, &Screen::rebuild);
        const QStringList items = m_search.find({}, &PriceItem::stocked);
        m_items = {items.begin(), items.end()};
    }

protected:
    View build() override;
    Task<bool> mayLeave() override { return mayDiscard(this, hasCounts()); }

private:
    View row(const PriceItem& item);
    CountValue& countOf(const QString& itemId);
    bool hasCounts() const;
    int changes() const;
    void submitSearch();
    void submitCount(const QString& itemId);
    void scan(const QString& code);
    void save();

    ItemSearch m_search{{&PriceItem::name, &PriceItem::sku}};
    QSet<QString> m_items;  // that can be counted: fixed, so that no row moves under the hands
    TextValue m_query;
    std::map<QString, std::unique_ptr<CountValue>> m_counts;  // by item, made when first needed
    QString m_scanned;                                        // the item that was scanned last
};

// ---- what it shows -------------------------------------------------------------------------

View Stocktake::build() {
    const QStringList ids = m_search.find(m_query.text(), [this](const PriceItem& item) { return m_items.contains(item.id); });
    const auto rowOf = [this](const QString& id) -> View {
        const PriceItem* item = store().item(id);
        return item ? row(*item).key(id).pad(0, 0, 12, 0) : View(Column{});  // clear of the scroll bar
    };
    const auto none = [&] {
        return Column{
            {Text{tr("No stocked parts yet."), type::body, color::dim}.align(Qt::AlignHCenter)}, 0, Cross::Fill, Spread::Center};
    };
    const PriceItem* scanned = store().item(m_scanned);
    const auto lastScan = [&] {
        return Callout{"inventory_2", scanned->name + " × " + countOf(m_scanned).trimmed(), color::good};
    };
    const int changed = changes();
    return DialogFrame{
        tr("Stocktake"),
        Column{{Text{tr("Type what you count; leave a line empty to keep its stock. Scanning a product counts one more each "
                        "time."),
                     type::small, color::dim},
                Field{.value = &m_query,
                      .label = {},
                      .hint = tr("Search"),
                      .icon = "search",
                      .onChanged = [this](const QString&) { m_query.setError({}); },
                      .onSubmit = [this] { submitSearch(); },
                      .autofocus = true},
                when(scanned, lastScan), (m_items.isEmpty() ? View(none()) : View(Scroll{lazyRows(ids, rowOf, 60, 4)})).expand()},
               12}
            .height(qBound(280, window()->height() - 240, 520)),
        {TextButton{tr("Cancel"), [this] { close(); }},
         Button{changed == 0 ? tr("Save") : trn(changed, "Save 1 change", "Save {n} changes"),
                changed == 0 ? Action() : Action([this] { save(); })}},
        560};
}

View Stocktake::row(const PriceItem& item) {
    QStringList details;
    for (const QString& text : {item.sku, item.location})
        if (!text.isEmpty()) details << text;
    details << tr("{count} in stock", {{"count", item.stock}});
    // Any text, so that a code that is scanned here arrives whole.
    const Field field{
        .value = &countOf(item.id), .label = {}, .hint = QString::number(item.stock), .onSubmit = [this, id = item.id] {
            submitCount(id);
        }};
    return Row{{Column{{oneLine(item.name, type::label), oneLine(details.join(" · "), type::small, color::dim)}, 2}.expand(),
                CountField{field, item.name}.width(96)},
               12};
}

// ---- counting ------------------------------------------------------------------------------

CountValue& Stocktake::countOf(const QString& itemId) {
    std::unique_ptr<CountValue>& count = m_counts[itemId];
    if (!count) {
        count = std::make_unique<CountValue>();
        connect(count.get(), &TextValue::changed, this, &Screen::rebuild);
    }
    return *count;
}

bool Stocktake::hasCounts() const {
    return std::ranges::any_of(m_counts, [](const auto& entry) { return !entry.second->isBlank(); });
}

int Stocktake::changes() const {
    return int(std::ranges::count_if(m_counts, [](const auto& entry) {
        const PriceItem* item = store().item(entry.first);
        return item && entry.second->count().value_or(item->stock) != item->stock;
    }));
}

/// Enter also ends each scan.
void Stocktake::submitSearch() {
    if (!m_query.isBlank()) scan(m_query.text());
}

void Stocktake::submitCount(const QString& itemId) {
    const QString code = countOf(itemId).takeScan();
    code.isEmpty() ? m_query.focusAll() : scan(code);
}

void Stocktake::scan(const QString& code) {
    const PriceItem* item = store().itemByCode(code);
    if (!item || !m_items.contains(item->id)) {
        m_scanned.clear();
        m_query.setText(code);  // stays to be seen, and gives way to the next scan
        m_query.setError(tr("No matches."));
        m_query.focusAll();
        return rebuild();
    }
    CountValue& count = countOf(item->id);
    count.setText(QString::number(count.count().value_or(0) + 1));
    m_scanned = item->id;
    m_query.clear();
    m_query.focus();
    rebuild();
}

void Stocktake::save() {
    if (!isOpen() || !mayWrite(this)) return;
    QList<std::pair<QString, int>> counts;
    for (const auto& [itemId, value] : m_counts)
        if (const std::optional<int> count = value->count()) counts.emplaceBack(itemId, *count);
    store().applyStocktake(counts);
    close();
}

}  // namespace

Task<> showStocktake(QWidget* from) { co_await showDialog<Stocktake>(from); }

}  // namespace ui
