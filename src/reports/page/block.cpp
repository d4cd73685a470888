#include "reports/page/block.h"

#include "reports/page/laid.h"

#include <algorithm>
#include <numeric>

namespace page {
namespace {

/// The blocks without those that are nothing.
Blocks present(Blocks blocks) {
    blocks.removeIf([](const Block& block) { return block.isNothing(); });
    return blocks;
}

/// Wraps one block and passes on whatever it does not change.
class WrapperNode : public Node {
public:
    explicit WrapperNode(Block content) : m_content(std::move(content)) {}
    LaidPtr lay(double width) const override { return m_content.lay(width); }
    double naturalWidth() const override { return m_content.naturalWidth(); }
    bool isNothing() const override { return m_content.isNothing(); }

protected:
    Block m_content;
};

class TogetherNode : public WrapperNode {
public:
    using WrapperNode::WrapperNode;
    LaidPtr lay(double width) const override { return std::make_shared<TogetherLaid>(m_content.lay(width)); }
};

class PlacedNode : public WrapperNode {
public:
    PlacedNode(const Block& content, double leftShare) : WrapperNode(content), m_leftShare(leftShare) {}
    LaidPtr lay(double width) const override {
        const double own = std::min(width, m_content.naturalWidth());
        return std::make_shared<RowLaid>(std::vector<RowLaid::Cell>{{(width - own) * m_leftShare, m_content.lay(own)}},
                                         Level::Top);
    }

private:
    double m_leftShare;  ///< of the free width, how much stands on the left
};

class ColumnNode : public Node {
public:
    explicit ColumnNode(const Blocks& blocks) : m_blocks(present(blocks)) {}
    LaidPtr lay(double width) const override {
        std::vector<ColumnLaid::Part> parts;
        parts.reserve(size_t(m_blocks.size()));
        for (const Block& block : m_blocks) parts.push_back({block.lay(width), block.leadsNext()});
        return std::make_shared<ColumnLaid>(std::move(parts), gap);
    }
    double naturalWidth() const override {
        double widest = 0;
        for (const Block& block : m_blocks) widest = std::max(widest, block.naturalWidth());
        return widest;
    }
    bool isNothing() const override { return m_blocks.isEmpty(); }

    double gap = 0;

private:
    Blocks m_blocks;
};

/// Narrows the widest until all together fit; what is narrow anyway keeps its width.
void squeeze(std::vector<double>& widths, double room) {
    std::vector<double> ascending = widths;
    std::ranges::sort(ascending);
    for (size_t i = 0; i < ascending.size(); ++i) {
        const double evenly = room / double(ascending.size() - i);
        if (ascending[i] > evenly) {
            for (double& width : widths) width = std::min(width, evenly);
            return;
        }
        room -= ascending[i];
    }
}

class RowNode : public Node {
public:
    explicit RowNode(const Blocks& blocks) : m_blocks(present(blocks)) {}
    LaidPtr lay(double width) const override {
        const std::vector<double> widths = shareOut(width);
        std::vector<RowLaid::Cell> cells;
        double x = 0;
        for (size_t i = 0; i < widths.size(); ++i) {
            cells.push_back({x, m_blocks[qsizetype(i)].lay(widths[i])});
            x += widths[i] + gap;
        }
        return std::make_shared<RowLaid>(std::move(cells), level, even);
    }
    double naturalWidth() const override {
        double sum = gaps();
        for (const Block& block : m_blocks) sum += block.naturalWidth();
        return sum;
    }
    bool isNothing() const override { return m_blocks.isEmpty(); }

    double gap = 0;
    Level level = Level::Top;
    bool even = false;

private:
    double gaps() const { return gap * double(std::max<qsizetype>(0, m_blocks.size() - 1)); }

    std::vector<double> shareOut(double width) const {
        const double room = std::max(0.0, width - gaps());
        double shares = 0;
        std::vector<double> widths;
        for (const Block& block : m_blocks) {
            shares += block.share();
            widths.push_back(block.share() > 0 ? 0 : block.naturalWidth());
        }
        // However long a text beside it is, something remains for those that stretch.
        squeeze(widths, shares > 0 ? room * 2 / 3 : room);
        const double left = room - std::accumulate(widths.begin(), widths.end(), 0.0);
        for (size_t i = 0; i < widths.size(); ++i)
            if (const double share = m_blocks[qsizetype(i)].share(); share > 0) widths[i] = left * share / shares;
        return widths;
    }

    Blocks m_blocks;
};

class WrapNode : public Node {
public:
    WrapNode(Blocks blocks, double gap) : m_blocks(std::move(blocks)), m_gap(gap) {}
    LaidPtr lay(double width) const override {
        Blocks rows, row;
        double used = 0;
        for (const Block& block : m_blocks) {
            const double own = block.naturalWidth();
            if (!row.isEmpty() && used + own > width + kTolerance) {
                rows.append(Row(row).gap(m_gap).even());
                row.clear();
                used = 0;
            }
            row.append(block);
            used += own + m_gap;
        }
        rows.append(Row(row).gap(m_gap).even());
        return Column(rows).gap(m_gap).lay(width);
    }
    double naturalWidth() const override { return Row(m_blocks).gap(m_gap).naturalWidth(); }
    bool isNothing() const override { return m_blocks.isEmpty(); }

private:
    Blocks m_blocks;
    double m_gap;
};

class LowerNode : public WrapperNode {
public:
    LowerNode(const Block& usual, Block other) : WrapperNode(usual), m_other(std::move(other)) {}
    LaidPtr lay(double width) const override {
        const LaidPtr usual = m_content.lay(width), other = m_other.lay(width);
        return other->height() < usual->height() - kTolerance ? other : usual;
    }

private:
    Block m_other;
};

class SpaceNode : public Node {
public:
    explicit SpaceNode(double height) : m_height(height) {}
    LaidPtr lay(double) const override { return std::make_shared<SpaceLaid>(m_height); }
    double naturalWidth() const override { return 0; }

private:
    double m_height;
};

class RuleNode : public Node {
public:
    RuleNode(QColor color, double thickness) : m_color(color), m_thickness(thickness) {}
    LaidPtr lay(double width) const override { return std::make_shared<RuleLaid>(width, m_thickness, m_color); }
    double naturalWidth() const override { return 0; }

private:
    QColor m_color;
    double m_thickness;
};

class BoxNode : public Node {
public:
    BoxNode(const BoxStyle& style, Block content) : m_style(style), m_content(std::move(content)) {}
    LaidPtr lay(double width) const override {
        return std::make_shared<BoxLaid>(m_style, width, m_content.lay(std::max(0.0, width - sides())));
    }
    double naturalWidth() const override { return m_content.naturalWidth() + sides(); }

private:
    double sides() const { return m_style.padding.left() + m_style.padding.right(); }

    BoxStyle m_style;
    Block m_content;
};

}  // namespace

Block::Block(const QList<Block>& blocks) : Block(std::make_shared<ColumnNode>(blocks)) {}

LaidPtr Block::lay(double width) const {
    if (!m_node) return std::make_shared<SpaceLaid>(0);
    return m_node->lay(m_width < 0 ? width : std::min(width, m_width));
}

double Block::naturalWidth() const {
    if (m_width >= 0) return m_width;
    return m_node ? m_node->naturalWidth() : 0;
}

Block Block::stretch(double share) const {
    Block changed = *this;
    changed.m_share = share;
    return changed;
}

Block Block::wide(double width) const {
    Block changed = *this;
    changed.m_width = width;
    return changed;
}

Block Block::leadingNext() const {
    Block changed = *this;
    changed.m_leadsNext = true;
    return changed;
}

Block Block::together() const { return Block(std::make_shared<TogetherNode>(*this)); }
Block Block::centered() const { return Block(std::make_shared<PlacedNode>(*this, 0.5)); }
Block Block::atRight() const { return Block(std::make_shared<PlacedNode>(*this, 1)); }

Blocks withSums(Blocks rows, const Block& sums) {
    if (!rows.isEmpty()) rows.last() = rows.last().leadingNext();
    return rows << sums.together();
}

Column::Column(const Blocks& blocks) : Block(std::make_shared<ColumnNode>(blocks)) {}
Column& Column::gap(double gap) {
    node<ColumnNode>().gap = gap;
    return *this;
}

Row::Row(const Blocks& blocks) : Block(std::make_shared<RowNode>(blocks)) {}
Row& Row::gap(double gap) {
    node<RowNode>().gap = gap;
    return *this;
}
Row& Row::middle() {
    node<RowNode>().level = Level::Middle;
    return *this;
}
Row& Row::bottom() {
    node<RowNode>().level = Level::Bottom;
    return *this;
}

Row& Row::even() {
    node<RowNode>().even = true;
    return *this;
}

Wrap::Wrap(const Blocks& blocks, double gap) : Block(std::make_shared<WrapNode>(blocks, gap)) {}
LowerOf::LowerOf(const Block& usual, const Block& other) : Block(std::make_shared<LowerNode>(usual, other)) {}
Space::Space(double height) : Block(std::make_shared<SpaceNode>(height)) {}
Rule::Rule(QColor color, double thickness) : Block(std::make_shared<RuleNode>(color, thickness)) {}
Box::Box(const BoxStyle& style, const Block& content) : Block(std::make_shared<BoxNode>(style, content)) {}

}  // namespace page
