#include "exchange/grouped_rows.h"

#include <QSet>

#include "exchange/column_names.h"
#include "l10n/l10n.h"
#include "util/text_key.h"

namespace {

using Field = StockImport::Field;

/// The columns that together name an article.
QList<qsizetype> namingColumns(const QStringList& headings) {
    using enum StockImport::Field;
    static const QSet naming{name, device, item, variant, service, group, description};
    QList<qsizetype> columns;
    for (qsizetype column = 0; column < headings.size(); ++column)
        if (naming.contains(stockFieldNamed(headings[column]).field)) columns << column;
    return columns;
}

/// In merged cells: empty ones follow more than one of its texts, beside what has a name of its own.
void fillMerged(Table& table, qsizetype top, qsizetype column, const QList<qsizetype>& naming) {
    QList<qsizetype> others;
    for (const qsizetype other : naming)
        if (other != column && stockFieldNamed(table[top][other]).field != Field::group) others << other;
    const auto isNamed = [&](const QStringList& row) {
        return std::ranges::any_of(others, [&](qsizetype other) { return !row.value(other).isEmpty(); });
    };
    QList<std::pair<qsizetype, QString>> missing;
    QSet<QString> repeated;
    QString last;
    for (qsizetype row = top + 1; row < table.size(); ++row) {
        if (const QString cell = table[row].value(column); !cell.isEmpty()) {
            last = cell;
        } else if (!last.isEmpty() && isNamed(table[row])) {
            missing.emplaceBack(row, last);
            repeated << last;
        }
    }
    if (repeated.size() < 2) return;
    for (const auto& [row, text] : std::as_const(missing)) {
        QStringList& cells = table[row];
        cells.resize(std::max(cells.size(), column + 1));  // a row ends with its last filled cell
        cells[column] = text;
    }
}

/// In rows of their own: articles of one name stand below different ones, and never twice below one.
Table withoutGroupRows(const Table& table, qsizetype top, const QList<qsizetype>& naming) {
    const auto isGroup = [](const QStringList& row) { return row.size() == 1; };
    if (std::ranges::none_of(table.sliced(top), isGroup)) return table;
    Table grouped;
    QSet<QString> all, below;
    QString group;
    bool isNeeded = false;
    for (qsizetype row = 0; row < table.size(); ++row) {
        if (row > top && isGroup(table[row])) {
            if (row + 1 < table.size() && isGroup(table[row + 1])) return table;  // articles without a price
            group = table[row].first();
            below.clear();
            continue;
        }
        grouped << QStringList{row == top ? tr("Category") : group} + table[row];
        if (row <= top) continue;
        QStringList names;
        for (const qsizetype column : naming) names << textKey(table[row].value(column));
        const QString name = names.join('\n');
        if (below.contains(name)) return table;
        isNeeded = isNeeded || all.contains(name);
        all << name;
        below << name;
    }
    return isNeeded ? grouped : table;
}

}  // namespace

Table withGroupsRepeated(Table table) {
    const int top = StockImport::headingRow(table);
    if (top < 0 || table[top].size() < 2) return table;
    const QList<qsizetype> naming = namingColumns(table[top]);
    for (const qsizetype column : naming)
        if (const Field field = stockFieldNamed(table[top][column]).field;
            field == Field::device || field == Field::item || field == Field::group)
            fillMerged(table, top, column, naming);
    return withoutGroupRows(table, top, naming);
}
