/*
 * Paints measured blocks and decides where they break. A split passes the room down through
 * columns, rows, boxes and headed blocks, and each builds a new block of its own kind from the
 * tops and another from the rests. An empty top travels back up, and the block above then either
 * moves on whole or breaks earlier. Nothing is changed in place: pieces share their unbroken
 * contents, and a block may return itself, so it has to be owned by a shared pointer.
 */
#include "reports/page/laid.h"

#include <algorithm>

namespace page {
namespace {

/// Below this much room under its heading, a block that cannot be broken moves on alone.
constexpr double kLeastRoom = 72;

bool fits(const LaidPtr& laid, double room) { return laid->height() <= room + kTolerance; }

class ShrunkLaid : public Laid {
public:
    ShrunkLaid(LaidPtr laid, double room) : Laid(room), m_laid(std::move(laid)) {}
    void paint(QPainter& painter, QPointF at) const override {
        // The height is the room it was given: 200 painted into 150 gives 0.75. The width shrinks
        // alike, towards the left edge.
        const double scale = height() / m_laid->height();
        painter.save();
        painter.translate(at);
        painter.scale(scale, scale);
        m_laid->paint(painter, {});
        painter.restore();
    }

private:
    LaidPtr m_laid;
};

double heightOf(const std::vector<ColumnLaid::Part>& parts, double gap) {
    // Without parts, the unsigned size less one would wrap around to a huge number.
    double height = parts.empty() ? 0 : gap * double(parts.size() - 1);
    for (const ColumnLaid::Part& part : parts) height += part.laid->height();
    return height;
}

double heightOf(const std::vector<RowLaid::Cell>& cells) {
    double height = 0;
    for (const RowLaid::Cell& cell : cells) height = std::max(height, cell.laid->height());
    return height;
}

}  // namespace

LaidPtr shrunk(const LaidPtr& laid, double room) { return fits(laid, room) ? laid : std::make_shared<ShrunkLaid>(laid, room); }

// What cannot be broken goes on whole, unless it stands at the head of a page, where moving on
// would never end.
Split Laid::split(double room, bool must) const { return must ? Split{shrunk(shared_from_this(), room), nullptr} : Split{}; }

void RuleLaid::paint(QPainter& painter, QPointF at) const { painter.fillRect(QRectF(at, QSizeF(m_width, height())), m_color); }

// ---- Column

ColumnLaid::ColumnLaid(std::vector<Part> parts, double gap) : Laid(heightOf(parts, gap)), m_parts(std::move(parts)), m_gap(gap) {}

void ColumnLaid::paint(QPainter& painter, QPointF at) const {
    for (const Part& part : m_parts) {
        part.laid->paint(painter, at);
        at.ry() += part.laid->height() + m_gap;
    }
}

Split ColumnLaid::split(double room, bool must) const {
    // Takes whole parts while they fit. With a room of 100, a gap of 10 and parts of 40, 50 and
    // 60, the first two stay and the room falls to -10, which is why it is raised to 0 below.
    size_t end = 0;
    while (end < m_parts.size() && fits(m_parts[end].laid, room)) room -= m_parts[end++].laid->height() + m_gap;
    if (end == m_parts.size()) return {shared_from_this(), nullptr};

    room = std::max(room, 0.0);
    Split broken;
    // Only the first part can be at the head of the page, so a later one is not forced to begin.
    if (!m_parts[end].leadsNext) broken = m_parts[end].laid->split(room, must && end == 0);
    if (!broken.top) {
        // Nothing of this part stays, so the headings and spaces right before it go along. If that
        // leaves nothing, the column moves on whole or, where it must begin, parts from its
        // headings or forces the part into the room.
        const size_t kept = withoutLeaders(end);
        if (kept > 0) return {head(kept), tail(kept)};
        if (!must) return {};
        if (end > 0 && room < kLeastRoom) return {head(end), tail(end)};
        broken = m_parts[end].laid->split(room, true);
    }
    return {head(end, broken.top), tail(end + 1, broken.rest)};
}

/// How many of the first `end` parts remain when headings go with what follows them.
size_t ColumnLaid::withoutLeaders(size_t end) const {
    size_t kept = end;
    while (kept > 0 && (m_parts[kept - 1].leadsNext || m_parts[kept - 1].laid->isSpace())) --kept;
    return kept;
}

LaidPtr ColumnLaid::head(size_t end, const LaidPtr& brokenTop) const {
    std::vector<Part> parts(m_parts.begin(), m_parts.begin() + long(end));
    if (brokenTop) parts.push_back({brokenTop});
    return std::make_shared<ColumnLaid>(std::move(parts), m_gap);
}

LaidPtr ColumnLaid::tail(size_t begin, const LaidPtr& brokenRest) const {
    std::vector<Part> parts;
    if (brokenRest) parts.push_back({brokenRest});
    // Spaces at the new head are dropped until a part remains. After a broken part the loop does
    // not run, so a space following it is kept. A null result means that no further page is
    // needed.
    for (; parts.empty() && begin < m_parts.size(); ++begin)
        if (const LaidPtr first = m_parts[begin].laid->atHead()) parts.push_back({first, m_parts[begin].leadsNext});
    parts.insert(parts.end(), m_parts.begin() + long(begin), m_parts.end());
    return parts.empty() ? nullptr : std::make_shared<ColumnLaid>(std::move(parts), m_gap);
}

// ---- Row

RowLaid::RowLaid(std::vector<Cell> cells, Level level, bool even)
    : Laid(heightOf(cells)), m_cells(std::move(cells)), m_level(level), m_even(even) {
    if (!even) return;
    // The base has already taken the height of the highest cell. Blocks without a frame return
    // themselves here.
    for (Cell& cell : m_cells) cell.laid = cell.laid->raised(height());
}

void RowLaid::paint(QPainter& painter, QPointF at) const {
    const double lift = m_level == Level::Top ? 0 : m_level == Level::Middle ? 0.5 : 1;
    for (const Cell& cell : m_cells) cell.laid->paint(painter, at + QPointF(cell.x, (height() - cell.laid->height()) * lift));
}

Split RowLaid::split(double room, bool must) const {
    std::vector<Cell> tops, rests;
    for (const Cell& cell : m_cells) {
        const Split cut = fits(cell.laid, room) ? Split{cell.laid, nullptr} : cell.laid->split(room, must);
        // One cell that cannot begin sends the whole row on, so that its cells always start on the
        // same page.
        if (!cut.top) return {};
        tops.push_back({cell.x, cut.top});
        if (cut.rest) rests.push_back({cell.x, cut.rest});
    }
    // With a room of 100, cells of 80 and 150 that can break there leave only the second one a
    // rest, of 50 and at its old x. Both pieces align at the top, and even boxes are levelled anew
    // on each page.
    return {std::make_shared<RowLaid>(std::move(tops), Level::Top, m_even),
            rests.empty() ? nullptr : std::make_shared<RowLaid>(std::move(rests), Level::Top, m_even)};
}

// ---- Box

BoxLaid::BoxLaid(const BoxStyle& style, double width, LaidPtr content, double least)
    : Laid(std::max({least, style.height, content->height() + style.padding.top() + style.padding.bottom()})),
      m_style(style),
      m_width(width),
      m_content(std::move(content)) {}

void BoxLaid::paint(QPainter& painter, QPointF at) const {
    const auto drawFrame = [&](const QPen& pen, const QBrush& brush, double inset) {
        painter.setPen(pen);
        painter.setBrush(brush);
        const double radius = std::max(0.0, m_style.radius - inset);
        painter.drawRoundedRect(QRectF(at, QSizeF(m_width, height())).adjusted(inset, inset, -inset, -inset), radius, radius);
    };
    if (m_style.fill.isValid()) drawFrame(Qt::NoPen, m_style.fill, 0);
    const double own = m_content->height() + m_style.padding.top() + m_style.padding.bottom();
    // Counts only the style's own height: a content of 40 in a style of 60 moves down by 10, and
    // stays there when a row raises the box to 100.
    const double lift = std::max(0.0, m_style.height - own) / 2;
    m_content->paint(painter, at + QPointF(m_style.padding.left(), m_style.padding.top() + lift));
    // Last, so that a picture does not cover it.
    if (m_style.border.isValid()) drawFrame(QPen(m_style.border, m_style.line), Qt::NoBrush, m_style.line / 2);
}

Split BoxLaid::split(double room, bool must) const {
    const double inner = room - m_style.padding.top() - m_style.padding.bottom();
    BoxStyle open = m_style;
    // The pieces of a broken box need not reach the minimum height again.
    open.height = 0;
    // Only the frame goes on, beside a box that holds more.
    if (const auto own = std::make_shared<BoxLaid>(m_style, m_width, m_content); fits(own, room))
        return {own, std::make_shared<BoxLaid>(open, m_width, std::make_shared<SpaceLaid>(0))};
    // If the content fits but the box does not, its minimum height is the cause, and breaking the
    // content would not help. The same goes when the padding uses up the room.
    if (fits(m_content, inner) || inner <= 0) return Laid::split(room, must);
    const Split cut = m_content->split(inner, must);
    if (!cut.top) return {};
    return {std::make_shared<BoxLaid>(open, m_width, cut.top),
            cut.rest ? std::make_shared<BoxLaid>(open, m_width, cut.rest) : nullptr};
}

// ---- Headed

void HeadedLaid::paint(QPainter& painter, QPointF at) const {
    m_head->paint(painter, at);
    m_body->paint(painter, at + QPointF(0, m_head->height()));
}

Split HeadedLaid::split(double room, bool must) const {
    if (!must && room < m_head->height()) return {};
    const Split cut = m_body->split(std::max(0.0, room - m_head->height()), must);
    if (!cut.top) return {};
    // The head counts on each page: with a head of 20 and a room of 100, the body is broken at 80.
    // Without a rest, no lone head is carried over.
    return {std::make_shared<HeadedLaid>(m_head, cut.top), cut.rest ? std::make_shared<HeadedLaid>(m_head, cut.rest) : nullptr};
}

}  // namespace page
