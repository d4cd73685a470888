#pragma once
#include "ui/kit/kit.h"

/// What the pages of all customers and of all devices have in common.
namespace ui {

/// A searched list as a page of the shell shows it: heading, search, choices and rows.
struct RecordList {
    PageHeader header;
    TextValue* query;
    QString searchHint;
    Views chips;
    QStringList shown;  // ids
    std::function<View(const QString& id)> row;
    View empty;  // in place of the rows
};
View recordListPage(QWidget* page, RecordList list);

/// In place of the rows when the search or the choice leaves none.
View noMatches(const QString& icon, const QString& message, Action onClear);

}  // namespace ui
