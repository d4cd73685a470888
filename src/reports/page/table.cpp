#include "reports/page/table.h"

#include <algorithm>

#include "reports/page/laid.h"

namespace page {
namespace {

class TableNode : public Node {
public:
    TableNode(const QList<Table::ColumnInfo>& columns, const Table::Style& style) : columns(columns), style(style) {
        Blocks titles;
        for (const Table::ColumnInfo& column : columns) titles.append(Text(column.title, aligned(style.head, column)));
        const bool titled = std::ranges::any_of(columns, [](const auto& column) { return !column.title.isEmpty(); });
        if (titled) m_head = Box({.fill = color::panel}, rowOf(titles));
    }

    static TextStyle aligned(TextStyle text, const Table::ColumnInfo& column) {
        text.align = column.align;
        return text;
    }

    void addRow(const Blocks& fields) { m_rows.append(rowOf(fields).together()); }
    void addSums(const Block& sums) { m_rows = withSums(m_rows, sums); }

    LaidPtr lay(double width) const override {
        return std::make_shared<HeadedLaid>(m_head.lay(width), Column(m_rows).lay(width));
    }
    double naturalWidth() const override { return std::max(m_head.naturalWidth(), Column(m_rows).naturalWidth()); }

    const QList<Table::ColumnInfo> columns;
    const Table::Style style;

private:
    Block rowOf(const Blocks& fields) const {
        Blocks cells;
        for (qsizetype i = 0; i < columns.size(); ++i)
            cells.append(Box({.padding = style.padding}, fields.value(i)).stretch(columns[i].share));
        return Row(cells);
    }

    Block m_head;
    Blocks m_rows;
};

}  // namespace

Block Cell::toBlock(const TextStyle& usual) const {
    if (!m_block.isNothing()) return m_block;
    if (!m_hasStyle) return Text(m_text, usual);
    TextStyle style = m_style;
    style.align = usual.align;
    return Text(m_text, style);
}

Table::Table(const QList<ColumnInfo>& columns) : Table(columns, Style()) {}
Table::Table(const QList<ColumnInfo>& columns, const Style& style) : Block(std::make_shared<TableNode>(columns, style)) {}

Table& Table::row(const QList<Cell>& cells) {
    auto& table = node<TableNode>();
    Blocks fields;
    for (qsizetype i = 0; i < std::min(cells.size(), table.columns.size()); ++i)
        fields.append(cells[i].toBlock(TableNode::aligned(table.style.text, table.columns[i])));
    table.addRow(fields);
    return *this;
}

Table& Table::sums(const Block& block) {
    if (!block.isNothing()) node<TableNode>().addSums(block);
    return *this;
}

}  // namespace page
