#pragma once
#include "ui/kit/kit.h"

/// What the pages of one customer and of one device have in common.
namespace ui {

/// The facts on the left and the history on the right, or one below the other, with the button
/// that checks a device in floating above.
struct RecordPage {
    QString title;
    Action onEdit, onDelete, onCheckIn;  // none: it isn't offered
    Views left, right;
};
View recordPage(QWidget* page, RecordPage content);
/// In place of a record that is gone, maybe on another PC.
View deletedRecordPage(const QString& text);

/// A panel with one tile for each record; `none` when there are none. Whoever stands for all that walk in has thousands of
/// jobs, and a company hundreds of devices: most of them wait to be unfolded, so that the next panel stays within reach, and a
/// tile is made when it comes into sight.
template <class T>
View tilesPanel(View heading, const QList<const T*>& records, std::function<View(const QString& id)> tile, View none) {
    constexpr qsizetype atOnce = 20;
    QStringList ids;
    for (const T* record : records) ids << record->id;
    const QStringList more = ids.mid(atOnce);
    const auto others = [&] {
        return Fold{.title = ::trn(double(more.size()), "1 more", "{n} more"), .content = [=] { return lazyRows(more, tile); }}
            .pad(-12, 0, -12, 0);
    };
    return Panel{Column{{std::move(heading), ids.isEmpty() ? std::move(none) : lazyRows(ids.mid(0, atOnce), tile),
                         when(!more.isEmpty(), others)},
                        0}};
}

}  // namespace ui
