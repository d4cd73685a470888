#pragma once
#include "models/record_search.h"
#include "models/stock.h"
#include "ui/kit/kit.h"

namespace ui {

/// The price list as it is searched at every keystroke, however long it is.
class ItemSearch {
public:
    using Texts = std::initializer_list<QString PriceItem::*>;
    explicit ItemSearch(Texts searched);

    /// The ids of the wanted items in which a text holds the query; services first, then by name.
    QStringList find(const QString& query, const std::function<bool(const PriceItem&)>& wanted);

private:
    RecordSearch<PriceItem> m_search;
    SortedPlaces<PriceItem, std::pair<ItemKind, QString>> m_order{
        [](const PriceItem& item) { return std::pair(item.kind, item.name.toLower()); }};
};

/// Whether a code is that of an article, by its barcode or SKU; or also of a gift card.
bool isItemCode(const QString& code);
bool isCounterCode(const QString& code);
/// What onScan() gets where articles are scanned: `take` says whether it has a use for one. If not, the user is told.
Scans scannedItems(Screen* screen, std::function<bool(const PriceItem&)> take);

/// Brings a line of a dialog's long list into sight, once it stands there.
void revealLine(Screen* dialog, int row);

/// How lists mark services and parts.
struct ItemMark {
    QString icon;
    QColor color;
};
ItemMark markOf(ItemKind kind);
/// Whether a purchase of this line changes a stock: the price list doesn't track that of every part.
bool movesStock(const LineItem& line);
/// "3 in stock"
QString stockText(int count);

}  // namespace ui
