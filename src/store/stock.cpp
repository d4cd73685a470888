#include <QRegularExpression>

#include "l10n/l10n.h"
#include "models/barcode.h"
#include "models/format.h"
#include "models/record_lists.h"
#include "store/app_store.h"
#include "util/numbers.h"
#include "util/text_key.h"

namespace {

/// Between blanks, so that one text holds another only in whole words: "IP13" isn't in "LCD IP13P" or "IP13-P".
QString wordsOf(const QString& text) {
    static const QRegularExpression between(R"([\s()\[\]"',;:*#]+|\.(?=\s|\z))");
    return ' ' + textKey(QString(text).replace(between, " ")) + ' ';
}

}  // namespace

void AppStore::upsertItem(PriceItem item, const std::optional<PriceItem>& shown) {
    require(Permission::prices);
    if (shown) {
        const PriceItem* stored = this->item(item.id);
        if (!stored) throw ChangedMeanwhile();
        const int typed = item.stock;
        item.stock = stored->stock;
        item.counted = stored->counted;
        item.stocktake = stored->stocktake;
        if (typed != shown->stock) item.recount(stored->sinceCount(typed, shown->byDocuments()));
        if (item.cost == shown->cost) item.cost = stored->cost;
    }
    m_data.items.put(item);
    log(tr("Price list: {name} saved ({price})", {{"name", item.name}, {"price", fmtMoney(item.price)}}));
    changed();
}

void AppStore::addPriceItems(const QList<PriceItem>& items) {
    require(Permission::prices);
    for (const PriceItem& item : items) m_data.items.append(item);
    changed();
}

void AppStore::undoImport(const QList<PriceItem>& imported) {
    require(Permission::prices);
    removeUnchanged(m_data.items, imported, [](const PriceItem&) { return true; });
    changed();
}

void AppStore::deleteItem(QString itemId) {
    require(Permission::prices);
    const PriceItem* item = this->item(itemId);
    if (!item) return;
    log(tr("Price list: {name} deleted", {{"name", item->name}}));
    m_data.items.remove(itemId);
    changed();
}

void AppStore::applyStocktake(const QList<std::pair<QString, int>>& counts, DateTime began) {
    require(Permission::prices);
    requireMain();  // what others sold would be taken off twice
    int adjusted = 0;
    for (const auto& [itemId, count] : counts) {
        const PriceItem* stored = this->item(itemId);
        if (!stored || !stored->stocked()) continue;
        PriceItem& item = *m_data.items.edit(itemId);
        item.stocktake = began;
        if (item.stock == count) continue;
        log(tr("Stocktake: {name} {before} → {after}", {{"name", item.name}, {"before", item.stock}, {"after", count}}));
        item.recount(count);
        ++adjusted;
    }
    if (adjusted > 0) log(trn(adjusted, "Stocktake done: 1 item adjusted", "Stocktake done: {n} items adjusted"));
    changed();
}

QList<const PriceItem*> AppStore::itemsByCode(const QString& code) const {
    const QString barcode = barcodeKey(code), sku = textKey(code);
    if (sku.isEmpty()) return {};
    return recordsWhere(items(),
                        [&](const PriceItem& item) { return barcodeKey(item.barcode) == barcode || textKey(item.sku) == sku; });
}

const PriceItem* AppStore::itemOnReceipt(const QString& line) const {
    static const QRegularExpression telling(R"((?=.*\d)(?=.*\p{L}|.*\d{5}).{3})");  // "LCD" and "100" may mean anything
    const QString text = wordsOf(line);
    const PriceItem* meant = nullptr;
    qsizetype longest = 0;
    for (const PriceItem& item : items()) {
        if (item.kind != ItemKind::part) continue;
        const QString name = wordsOf(item.name), number = wordsOf(item.sku);
        const bool isNamed = name == text;
        // "1042" may be the supplier's own number, but hardly beside the article's name.
        const bool isTelling =
            telling.match(item.sku).hasMatch() || (item.sku.toInt() > 999 && hasWords(text, name, Word::Whole));
        if (!isNamed && !(text.contains(number) && isTelling)) continue;
        const qsizetype length = isNamed ? text.size() : number.size();
        if (length < longest) continue;
        meant = length > longest ? &item : nullptr;
        longest = length;
    }
    return meant;
}

QList<const PriceItem*> AppStore::itemsSorted() const {
    return sortedBy(allOf(items()), [](const PriceItem& item) { return std::pair(item.kind, item.name.toLower()); });
}
