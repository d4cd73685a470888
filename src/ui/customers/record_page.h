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

/// A panel with the tiles of many records; `none` when there are none.
View tilesPanel(View heading, Views tiles, View none);

}  // namespace ui
