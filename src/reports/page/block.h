#pragma once
#include <QList>
#include <QMarginsF>
#include <QPainter>
#include <memory>

#include "reports/page/style.h"

/// Documents are written as blocks within blocks:
///
///     Column{
///         Row{customer.stretch(), device.stretch(), QrCode(job.number, 70)}.gap(10),
///         Space(10),
///         Text(job.problem),
///     }
///
/// A block is measured for a width, which gives a `Laid`; that is broken over
/// pages and painted.
namespace page {

class Laid;
using LaidPtr = std::shared_ptr<const Laid>;

/// What stays on a page and what goes to the next. No `top`: nothing fits, and all of it goes.
struct Split {
    LaidPtr top, rest;
};

/// A block measured for one width.
class Laid : public std::enable_shared_from_this<Laid> {
public:
    explicit Laid(double height) : m_height(height) {}
    virtual ~Laid() = default;
    double height() const { return m_height; }
    virtual void paint(QPainter& painter, QPointF at) const = 0;
    /// Called when the block is higher than `room`. At the head of a page it `must` begin,
    /// and so give a top; a block that cannot be broken shrinks then.
    virtual Split split(double room, bool must) const;
    /// The same with a higher frame, if it has one.
    virtual LaidPtr raised(double) const { return shared_from_this(); }
    virtual bool isSpace() const { return false; }
    /// The same at the head of a page, where the space before it is left out. Space alone is nothing there.
    virtual LaidPtr atHead() const { return shared_from_this(); }

private:
    double m_height;
};

/// The same, painted smaller, so that it is no higher than `room`.
LaidPtr shrunk(const LaidPtr& laid, double room);

/// What a kind of block must know of itself.
class Node {
public:
    virtual ~Node() = default;
    virtual LaidPtr lay(double width) const = 0;
    virtual double naturalWidth() const = 0;
    virtual bool isNothing() const { return false; }
};

/// One piece of a document. A default block is nothing at all and leaves no trace, as does a column or row without blocks.
class Block {
public:
    Block() = default;
    explicit Block(std::shared_ptr<Node> node) : m_node(std::move(node)) {}
    Block(const QList<Block>& blocks);  ///< one below the other

    bool isNothing() const { return !m_node || m_node->isNothing(); }
    LaidPtr lay(double width) const;
    double naturalWidth() const;
    double share() const { return m_share; }
    bool leadsNext() const { return m_leadsNext; }

    /// In a row: takes a share of the width that the others leave.
    Block stretch(double share = 1) const;
    /// As wide as this, where there is room.
    Block wide(double width) const;
    /// Stays on one page with what follows, as a heading does.
    Block leadingNext() const;
    /// Is broken over two pages only when one page cannot hold it.
    Block together() const;
    /// No wider than it needs, in the middle or at the right end.
    Block centered() const;
    Block atRight() const;

protected:
    template <class T>
    T& node() {
        return static_cast<T&>(*m_node);
    }

private:
    std::shared_ptr<Node> m_node;
    double m_share = 0;
    double m_width = -1;
    bool m_leadsNext = false;
};
using Blocks = QList<Block>;

/// The block, if the condition holds.
inline Block when(bool condition, const Block& block) { return condition ? block : Block(); }

/// The rows, and below them what they come to: it stays on a page with the last one.
Blocks withSums(Blocks rows, const Block& sums);

/// Blocks one below the other, each as wide as the column.
class Column : public Block {
public:
    Column(std::initializer_list<Block> blocks) : Column(Blocks(blocks)) {}
    explicit Column(const Blocks& blocks);
    Column& gap(double gap);
};

/// Blocks side by side: as wide as they need, or sharing what is left (Block::stretch).
class Row : public Block {
public:
    Row(std::initializer_list<Block> blocks) : Row(Blocks(blocks)) {}
    explicit Row(const Blocks& blocks);
    Row& gap(double gap);
    Row& middle();
    Row& bottom();
    Row& even();  ///< boxes side by side are all as high as the highest
};

/// Blocks side by side that go on in a new row where the width ends. Boxes in a row are equally high.
class Wrap : public Block {
public:
    explicit Wrap(const Blocks& blocks, double gap = 6);
};

/// The lower one of two arrangements; the first where they are equally high.
class LowerOf : public Block {
public:
    LowerOf(const Block& usual, const Block& other);
};

class Space : public Block {
public:
    explicit Space(double height);
};

/// A line across the width.
class Rule : public Block {
public:
    explicit Rule(QColor color = color::hairline, double thickness = 0.6);
};

struct BoxStyle {
    QColor fill = {};
    QColor border = {};
    double line = 0.6;
    double radius = 0;
    QMarginsF padding = {};
    double height = 0;  ///< at least; a lower content stands in its middle
};

/// A frame or a coloured ground around a block.
class Box : public Block {
public:
    Box(const BoxStyle& style, const Block& content);
};

}  // namespace page
