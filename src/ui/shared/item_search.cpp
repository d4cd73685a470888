#include "ui/shared/item_search.h"

#include <QCoreApplication>

#include "ui/shared/shop.h"

namespace ui {

ItemSearch::ItemSearch(Texts searched)
    : m_search([fields = std::vector(searched)](const PriceItem& item) {
          QStringList texts;
          for (const auto field : fields) texts << item.*field;
          return texts;
      }) {}

QStringList ItemSearch::find(const QString& query, const std::function<bool(const PriceItem&)>& wanted) {
    m_search.follow(store().items());
    m_search.lookFor(query);
    QStringList found;
    for (const int place : m_order.of(m_search.records())) {
        if (!m_search.matches(place)) continue;  // first: most don't
        const PriceItem& item = m_search.records().at(place);
        if (wanted(item)) found << item.id;
    }
    return found;
}

bool isItemCode(const QString& code) { return store().itemByCode(code); }
bool isCounterCode(const QString& code) { return isItemCode(code) || store().giftCardByCode(code); }

Scans scannedItems(Screen* screen, std::function<bool(const PriceItem&)> take) {
    const auto use = [screen, take = std::move(take)](const QString& code) {
        const PriceItem* item = store().itemByCode(code);
        if (!item || !take(*item)) snack(screen, code + ": " + tr("No matches."));
    };
    return {use, isItemCode};
}

void revealLine(Screen* dialog, int row) {
    const auto showIt = [dialog, row] {
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);  // a new line makes the list longer
        for (LazyListWidget* lines : allIn<LazyListWidget>(*dialog)) lines->reveal(row);
    };
    QMetaObject::invokeMethod(dialog, showIt, Qt::QueuedConnection);
}

bool movesStock(const LineItem& line) {
    const PriceItem* item = store().item(line.itemId);
    return item && item->stocked();
}

QString stockText(int count) { return count ? tr("{count} in stock", {{"count", count}}) : tr("Out of stock"); }

ItemMark markOf(ItemKind kind) {
    return kind == ItemKind::part ? ItemMark{"memory", color::accentSoft} : ItemMark{"handyman", color::gold};
}

}  // namespace ui
