#pragma once
#include "reports/page/text.h"

namespace page {

/// One field of a table: a text in the table's own style, a text in another, or any block.
class Cell {
public:
    Cell(const QString& text) : m_text(text) {}
    Cell(const char* text) : m_text(text) {}
    Cell(const QString& text, const TextStyle& style) : m_text(text), m_style(style), m_hasStyle(true) {}
    Cell(const Block& block) : m_block(block) {}

private:
    friend class Table;
    Block toBlock(const TextStyle& usual) const;

    QString m_text;
    TextStyle m_style;
    bool m_hasStyle = false;
    Block m_block;
};

/// A table that goes on over pages and repeats its head, unless no column has a title:
///
///     Table({{6, tr("Description")}, {1, tr("Qty"), Align::Right}})
///         .row({line.description, fmtNum(line.qty)})
class Table : public Block {
public:
    struct ColumnInfo {
        double share = 1;  ///< of the table's width
        QString title = {};
        Align align = Align::Left;
    };
    struct Style {
        TextStyle text = {.size = 8.5};
        TextStyle head = {.size = 8.5, .bold = true};
        QMarginsF padding = {4, 4, 4, 4};  ///< of each field
    };

    explicit Table(const QList<ColumnInfo>& columns);
    Table(const QList<ColumnInfo>& columns, const Style& style);
    Table& row(const QList<Cell>& cells);
    /// What the rows come to; no row follows it.
    Table& sums(const Block& block);
};

}  // namespace page
