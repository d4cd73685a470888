#include "ui/kit/boxes.h"

#include <QPainter>
#include <algorithm>
#include <numeric>

namespace ui {
namespace {

int total(const std::vector<int>& lengths) { return std::accumulate(lengths.begin(), lengths.end(), 0); }

/// Takes `excess` off the lengths, from each in proportion to what it can spare.
void shrink(std::vector<int>& lengths, const std::vector<int>& least, int excess) {
    int spare = total(lengths) - total(least);
    for (size_t i = 0; i < lengths.size() && excess > 0 && spare > 0; ++i) {
        const int own = lengths[i] - least[i];
        const int off = own <= 0 ? 0 : qMin(own, int(qint64(excess) * own / spare + (qint64(excess) * own % spare != 0)));
        lengths[i] -= off;
        excess -= off;
        spare -= own;
    }
}

/// The first view's place and the extra gap for a container with space left over.
std::pair<int, int> spreadOut(Spread spread, int left, int count) {
    if (left <= 0) return {0, 0};
    switch (spread) {
        case Spread::Start:
            return {0, 0};
        case Spread::Center:
            return {left / 2, 0};
        case Spread::End:
            return {left, 0};
        case Spread::Between:
            return count > 1 ? std::pair{0, left / (count - 1)} : std::pair{0, 0};
    }
    return {0, 0};
}

int across(Cross cross, int space, int length) {
    return cross == Cross::Center ? (space - length) / 2 : cross == Cross::End ? space - length : 0;
}

/// Views beside each other, with their middles on one line.
struct Line {
    int above = 0, below = 0;
    void add(int middle, int height) {
        above = qMax(above, middle);
        below = qMax(below, height - middle);
    }
    int height() const { return above + below; }
};

Cross crossOf(Qt::Alignment align, Qt::Orientation line, Cross otherwise) {
    if (line == Qt::Horizontal) {  // across a row means up and down
        if (align & Qt::AlignTop) return Cross::Start;
        if (align & Qt::AlignVCenter) return Cross::Center;
        if (align & Qt::AlignBottom) return Cross::End;
    } else {
        if (align & Qt::AlignLeft) return Cross::Start;
        if (align & Qt::AlignHCenter) return Cross::Center;
        if (align & Qt::AlignRight) return Cross::End;
    }
    return otherwise;
}

}  // namespace

// ---- rows and columns -------------------------------------------------------------

void BoxLayout::setSpread(Spread spread, Cross cross) {
    if (m_spread == spread && m_cross == cross) return;
    m_spread = spread;
    m_cross = cross;
    invalidate();
}

void BoxLayout::setDirection(Qt::Orientation direction) {
    if (std::exchange(m_direction, direction) != direction) invalidate();
}

int BoxLayout::solid() const {
    return int(std::count_if(places().begin(), places().end(), [](const Slot& slot) { return !slot.isHollow(); }));
}
int BoxLayout::gaps() const { return gap() * qMax(0, solid() - 1); }

QSize BoxLayout::sum(QSize (Slot::*measure)() const) const {
    int along = gaps(), over = 0;
    for (const Slot& slot : places()) {
        const QSize size = (slot.*measure)();
        along += m_direction == Qt::Horizontal ? size.width() : size.height();
        over = qMax(over, m_direction == Qt::Horizontal ? size.height() : size.width());
    }
    return m_direction == Qt::Horizontal ? QSize(along, over) : QSize(over, along);
}

QSize BoxLayout::natural() const { return sum(&Slot::sizeHint); }
QSize BoxLayout::least() const { return sum(&Slot::minimumSize); }

std::vector<int> BoxLayout::widthsWithin(int width) const {
    std::vector<int> widths, least;
    int shares = 0, held = 0;  // by the expanding views
    for (const Slot& slot : places()) {
        const int share = slot.place().expand;
        shares += share;
        least.push_back(slot.minimumSize().width());
        widths.push_back(share ? least.back() : slot.sizeHint().width());
        if (share) held += least.back();
    }
    int left = width - gaps() - total(widths);
    if (left < 0) shrink(widths, least, -left);
    if (left <= 0 || !shares) return widths;

    // Expanding views share the whole space that the others leave, whatever they hold.
    left += held;
    for (size_t i = 0; i < widths.size(); ++i) {
        const int share = places()[i].place().expand;
        if (!share) continue;
        const int wished = left * share / shares;
        widths[i] = qMin(qMax(wished, least[i]), qMax(least[i], places()[i].place().maxWidth));
        left -= widths[i];
        shares -= share;
    }
    return widths;
}

std::vector<int> BoxLayout::heightsWithin(int width, int height) const {
    std::vector<int> heights, least;
    int shares = 0;
    for (const Slot& slot : places()) {
        const int own = slot.heightFor(slot.widthWithin(width));
        heights.push_back(own);
        const bool gives = slot.place().expand > 0 || slot.place().shrinks;
        least.push_back(gives ? qMin(own, slot.minimumSize().height()) : own);
        shares += slot.place().expand;
    }
    int left = height - gaps() - total(heights);
    if (left < 0) shrink(heights, least, -left);
    for (size_t i = 0; i < heights.size() && left > 0 && shares; ++i) {
        const int share = places()[i].place().expand;
        heights[i] += left * share / shares;
        left -= left * share / shares;
        shares -= share;
    }
    return heights;
}

int BoxLayout::heightFor(int width) const {
    int height = 0;
    if (m_direction == Qt::Vertical) {
        for (const Slot& slot : places()) height += slot.heightFor(slot.widthWithin(width));
        return height + gaps();
    }
    return lineOf(widthsWithin(width)).second;
}

std::pair<int, int> BoxLayout::lineOf(const std::vector<int>& widths) const {
    Line line;
    int height = 0;
    for (size_t i = 0; i < widths.size(); ++i) {
        const Slot& slot = places()[i];
        const int own = slot.heightFor(widths[i]);
        height = qMax(height, own);
        if (crossOf(slot.place().align, Qt::Horizontal, m_cross) == Cross::Center) line.add(slot.middle(own), own);
    }
    height = qMax(height, line.height());
    return {line.above + (height - line.height()) / 2, height};
}

void BoxLayout::arrange(const QRect& area) const {
    const bool row = m_direction == Qt::Horizontal;
    const int space = row ? area.width() : area.height();
    const std::vector<int> lengths = row ? widthsWithin(space) : heightsWithin(area.width(), space);
    const auto [start, extra] = spreadOut(m_spread, space - total(lengths) - gaps(), solid());
    const auto [middle, needed] = row ? lineOf(lengths) : std::pair(0, 0);
    int at = start;
    for (size_t i = 0; i < lengths.size(); ++i) {
        const Slot& slot = places()[i];
        const Cross cross = crossOf(slot.place().align, m_direction, m_cross);
        if (row) {
            const int height = cross == Cross::Fill ? area.height() : qMin(slot.heightFor(lengths[i]), area.height());
            const int y = cross == Cross::Center ? (area.height() - needed) / 2 + middle - slot.middle(height)
                                                 : across(cross, area.height(), height);
            slot.setGeometry({area.x() + at, area.y() + qBound(0, y, area.height() - height), lengths[i], height});
        } else {
            int width = slot.widthWithin(area.width());
            if (cross != Cross::Fill && !slot.place().align && !slot.place().fill) width = qMin(width, slot.sizeHint().width());
            slot.setGeometry({area.x() + across(cross, area.width(), width), area.y() + at, width, lengths[i]});
        }
        if (!slot.isHollow()) at += lengths[i] + gap() + extra;
    }
}

// ---- wrapping lines ------------------------------------------------------------------

void WrapLayout::setSpread(Spread spread) {
    if (std::exchange(m_spread, spread) != spread) invalidate();
}
void WrapLayout::setLineGap(int px) {
    if (std::exchange(m_lineGap, px) != px) invalidate();
}

QSize WrapLayout::natural() const {
    int width = gap() * qMax(0, count() - 1), height = 0;
    for (const Slot& slot : places()) {
        width += slot.sizeHint().width();
        height = qMax(height, slot.sizeHint().height());
    }
    return {width, height};
}

int WrapLayout::flow(const QRect& area, bool move) const {
    const auto& all = places();
    int y = area.y();
    for (size_t first = 0; first < all.size();) {
        int used = 0, shares = 0;
        size_t end = first;
        for (; end < all.size(); ++end) {
            const int width = qMin(all[end].sizeHint().width(), area.width());
            if (end > first && used + gap() + width > area.width()) break;
            used += width + (end > first ? gap() : 0);
            shares += all[end].place().expand;
        }
        const int left = area.width() - used;
        const auto [start, extra] = spreadOut(shares ? Spread::Start : m_spread, left, int(end - first));
        const auto widthOf = [&](const Slot& slot) {
            return qMin(slot.sizeHint().width(), area.width()) + (shares ? left * slot.place().expand / shares : 0);
        };
        Line line;
        for (size_t i = first; i < end; ++i) {
            const int own = all[i].heightFor(widthOf(all[i]));
            line.add(all[i].middle(own), own);
        }
        int x = area.x() + start;
        for (size_t i = first; i < end && move; ++i) {
            const int width = widthOf(all[i]), own = all[i].heightFor(width);
            all[i].setGeometry({x, y + line.above - all[i].middle(own), width, own});
            x += width + gap() + extra;
        }
        y += line.height() + (end < all.size() ? m_lineGap : 0);
        first = end;
    }
    return y - area.y();
}

// ---- upon each other --------------------------------------------------------------------

QSize StackLayout::natural() const {
    QSize size(0, 0);
    for (const Slot& slot : places()) size = size.expandedTo(slot.sizeHint());
    return size;
}
int StackLayout::heightFor(int width) const {
    int height = 0;
    for (const Slot& slot : places()) height = qMax(height, slot.heightFor(slot.widthWithin(width)));
    return height;
}
void StackLayout::arrange(const QRect& area) const {
    for (const Slot& slot : places()) {
        const Cross sideways = crossOf(slot.place().align, Qt::Vertical, Cross::Fill);
        const Cross upright = crossOf(slot.place().align, Qt::Horizontal, Cross::Fill);
        const int width = slot.widthWithin(area.width());
        const int height = upright == Cross::Fill ? area.height() : qMin(area.height(), slot.heightFor(width));
        slot.setGeometry(
            {area.x() + across(sideways, area.width(), width), area.y() + across(upright, area.height(), height), width, height});
    }
    // Only among each other: pages and dialogs lie above all of them.
    for (size_t i = places().size(); i > 1; --i) places()[i - 2].widget()->stackUnder(places()[i - 1].widget());
}

// ---- tiles ----------------------------------------------------------------------------------

void GridLayout::setColumns(int tileWidth, std::function<int(int width)> columns) {
    m_columns = std::move(columns);
    if (std::exchange(m_tileWidth, tileWidth) != tileWidth) invalidate();
}
QSize GridLayout::natural() const {
    const int width = count() * m_tileWidth + gap() * qMax(0, count() - 1);
    return {width, heightFor(width)};
}
int GridLayout::share(size_t index) const { return qMax(1, places()[index].place().expand); }

int GridLayout::columnsWithin(int width) const {
    const auto cuts = [&](int columns) {
        const auto& all = places();
        return std::any_of(all.begin(), all.end(), [&](const Slot& slot) {
            return slot.framed() && slot.framed()->labelWidth > (width - (columns - 1) * gap()) / columns;
        });
    };
    int columns = qBound(1, m_columns ? m_columns(width) : width / qMax(1, m_tileWidth), count());
    while (columns > 1 && cuts(columns)) --columns;
    return columns;
}

int GridLayout::flow(const QRect& area, bool move) const {
    if (!count()) return 0;
    const auto& all = places();
    const int columns = columnsWithin(area.width());
    int y = area.y();
    for (size_t first = 0; first < all.size(); first += size_t(columns)) {
        const size_t end = qMin(first + size_t(columns), all.size());
        int shares = 0, height = 0;
        // An empty place is as wide as the one above it.
        for (size_t i = first; i < first + size_t(columns); ++i) shares += share(i < all.size() ? i : i - size_t(columns));
        const double unit = (area.width() - (columns - 1) * gap()) / double(shares);
        // Tiles are of one height; fields stand in line with what is beside them.
        Line line;
        bool hasFields = false;
        for (size_t i = first; i < end; ++i) {
            const int own = all[i].heightFor(int(unit * share(i)));
            height = qMax(height, own);
            line.add(all[i].middle(own), own);
            hasFields |= bool(all[i].framed());
        }
        if (hasFields) height = line.height();
        double x = area.x();
        for (size_t i = first; i < end && move; ++i) {
            const int width = int(unit * share(i)), own = hasFields ? all[i].heightFor(width) : height;
            all[i].setGeometry({qRound(x), y + (hasFields ? line.above - all[i].middle(own) : 0), width, own});
            x += unit * share(i) + gap();
        }
        y += height + (end < all.size() ? gap() : 0);
    }
    return y - area.y();
}

// ---- elements ---------------------------------------------------------------------------------

void Row::update(RowWidget& w) const {
    w.box.setGap(gap);
    w.box.setSpread(spread, cross);
    w.box.show(children);
}
void Column::update(ColumnWidget& w) const {
    w.box.setGap(gap);
    w.box.setSpread(spread, cross);
    w.box.show(children);
}
void RowOrColumn::update(RowWidget& w) const {
    w.box.setDirection(isRow ? Qt::Horizontal : Qt::Vertical);
    w.box.setGap(gap);
    w.box.show(children);
}
void Wrap::update(WrapWidget& w) const {
    w.box.setGap(gap);
    w.box.setLineGap(lineGap);
    w.box.setSpread(spread);
    w.box.show(children);
}
void Stack::update(StackWidget& w) const { w.box.show(children); }
void ResponsiveGrid::update(GridWidget& w) const {
    w.box.setGap(spacing);
    w.box.setColumns(minTileWidth, columns);
    w.box.show(children);
}
void Spacer::update(QWidget& w) const { w.setMinimumSize(length, length); }

void Divider::update(DividerWidget& w) const {
    if (std::exchange(w.space, space) != space) w.updateGeometry();
}
void DividerWidget::paintEvent(QPaintEvent*) { QPainter(this).fillRect(0, height() / 2, width(), 1, color::line); }

}  // namespace ui
