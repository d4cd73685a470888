#include "ui/shared/item_search.h"

#include "ui/shared/shop.h"

namespace ui {

ItemSearch::ItemSearch(Texts searched)
    : m_search([fields = std::vector(searched)](const PriceItem& item) {
          QStringList texts;
          for (const auto field : fields) texts << item.*field;
          return texts;
      }) {}

void ItemSearch::follow() {
    if (!m_search.follow(store().items())) return;
    const Records<PriceItem>& items = m_search.records();
    std::vector<std::tuple<ItemKind, QString, int>> keys;
    keys.reserve(size_t(items.size()));
    for (int i = 0; i < items.size(); ++i) keys.emplace_back(items.at(i).kind, items.at(i).name.toLower(), i);
    std::ranges::sort(keys);
    m_order.clear();
    for (const auto& [kind, name, place] : keys) m_order.push_back(place);
}

QStringList ItemSearch::find(const QString& query, const std::function<bool(const PriceItem&)>& wanted) {
    follow();
    m_search.lookFor(query);
    QStringList found;
    for (const int place : m_order) {
        const PriceItem& item = m_search.records().at(place);
        if (wanted(item) && m_search.matches(place)) found << item.id;
    }
    return found;
}

QString stockText(int count) { return count ? tr("{count} in stock", {{"count", count}}) : tr("Out of stock"); }

ItemMark markOf(ItemKind kind) {
    return kind == ItemKind::part ? ItemMark{"memory", color::accentSoft} : ItemMark{"handyman", color::gold};
}

}  // namespace ui
