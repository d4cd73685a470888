#include "ui/customers/record_list.h"

namespace ui {

View recordListPage(QWidget* page, RecordList list) {
    list.header.lead = Field{.value = list.query, .label = {}, .hint = list.searchHint, .icon = "search", .input = Input::Code};
    const View rows = list.shown.isEmpty() ? list.empty : lazyRows(list.shown, list.row);
    return Scroll{Column{{std::move(list.header), Wrap{std::move(list.chips)}, rows}, 14}.pad(pagePadding(page).left())};
}

View noMatches(const QString& icon, const QString& message, Action onClear) {
    return EmptyState{icon, ::tr("No matches"), message, OutlinedButton{::tr("Clear search"), std::move(onClear)}};
}

}  // namespace ui
