#include "ui/kit/list.h"

#include <QScrollBar>
#include <numeric>

#include "ui/kit/action.h"

namespace ui {
namespace {
constexpr int ahead = 240;  // rows this far out of view are built already
}

void LazyList::update(LazyListWidget& w) const { w.show(*this); }

LazyListWidget::LazyListWidget() { setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred); }

void LazyListWidget::show(const LazyList& list) {
    const bool resized = m_list.count != list.count || m_list.gap != list.gap;
    m_list = list;
    m_heights.resize(size_t(qMax(list.count, m_first + m_rows.count())), list.rowHeight);  // a hidden list keeps its rows
    m_stale = true;
    if (resized) m_rows.invalidate();
    refresh();
}

int LazyListWidget::top(int row) const {
    return std::accumulate(m_heights.begin(), m_heights.begin() + row, 0) + row * m_list.gap;
}
int LazyListWidget::total() const { return m_list.count ? top(m_list.count) - m_list.gap : 0; }

QRect LazyListWidget::seen() const {
    if (!m_scroll) return rect();
    const QWidget* port = m_scroll->viewport();
    return QRect(mapFrom(m_scroll, port->pos()), port->size());
}

bool LazyListWidget::event(QEvent* event) {
    if (event->type() == QEvent::Show || event->type() == QEvent::ParentChange) findScroll();
    const bool done = QWidget::event(event);
    if (event->type() == QEvent::Show || event->type() == QEvent::Resize || event->type() == QEvent::Move) refresh();
    if (event->type() == QEvent::LayoutRequest) measure();
    return done;
}

void LazyListWidget::findScroll() {
    auto* scroll = around<ScrollWidget>(this);
    if (m_scroll == scroll) return;
    if (m_scroll) m_scroll->verticalScrollBar()->disconnect(this);
    m_scroll = scroll;
    if (!scroll) return;
    connect(scroll->verticalScrollBar(), &QScrollBar::valueChanged, this, &LazyListWidget::refresh);
    connect(scroll->verticalScrollBar(), &QScrollBar::rangeChanged, this, &LazyListWidget::refresh);
}

void LazyListWidget::reveal(int row) {
    if (m_scroll && row >= 0 && row < m_list.count) m_scroll->reveal(this, {0, top(row), width(), m_heights[size_t(row)]});
}

/// Builds the rows in view and learns their true heights. When those differ from
/// the guess, what the user looks at stays where it is.
void LazyListWidget::refresh() {
    if (m_refreshing || !isVisible() || width() <= 0) return;
    m_refreshing = true;
    if (std::exchange(m_measuredWidth, width()) != width()) m_stale = true;
    const int before = total();
    for (int round = 0; round < 4; ++round) {
        const QRect view = seen();
        const Part rows = wanted(view);
        if (!m_stale && rows.first == m_first && rows.end == m_first + m_rows.count()) break;
        const int anchor = firstSeen(rows, view), anchorTop = top(anchor);
        build(rows);
        const int shift = top(anchor) - anchorTop;
        if (shift && m_scroll && view.top() > 0) moveBy(shift);
    }
    m_rows.setGeometry(rect());
    m_refreshing = false;
    if (total() != before) m_rows.invalidate();
    if (auto* ground = around<Ground>(this)) ground->survey();
}

/// The rows in view and those near it.
LazyListWidget::Part LazyListWidget::wanted(const QRect& view) const {
    const auto step = [this](int row) { return m_heights[size_t(row)] + m_list.gap; };
    Part part;
    while (part.first < m_list.count && part.top + m_heights[size_t(part.first)] < view.top() - ahead)
        part.top += step(part.first++);
    part.end = part.first;
    for (int at = part.top; part.end < m_list.count && at < view.bottom() + ahead; ++part.end) at += step(part.end);
    return part;
}

int LazyListWidget::firstSeen(const Part& rows, const QRect& view) const {
    int row = rows.first;
    for (int at = rows.top; row < rows.end && at + m_heights[size_t(row)] <= view.top(); ++row)
        at += m_heights[size_t(row)] + m_list.gap;
    return row;
}

void LazyListWidget::build(const Part& rows) {
    Views views;
    guarded(this, [&] {
        for (int i = rows.first; i < rows.end; ++i) views.push_back(m_list.row(i).keyed(QString::number(i)));
    });
    m_stale = false;
    m_first = rows.first;
    m_rows.show(views);
    m_rows.measure(width());
}

/// The content has to be taller before the bar can follow.
void LazyListWidget::moveBy(int shift) {
    resize(width(), total());
    QScrollBar& bar = *m_scroll->verticalScrollBar();
    bar.setMaximum(bar.maximum() + qMax(0, shift));
    bar.setValue(bar.value() + shift);
}

/// A row changed its own height.
void LazyListWidget::measure() {
    const int before = total();
    m_rows.measure(width());
    if (total() != before) m_rows.invalidate();
    m_rows.setGeometry(rect());
}

void LazyListWidget::Rows::measure(int width) {
    for (size_t i = 0; i < places().size(); ++i) m_owner.m_heights[size_t(m_owner.m_first) + i] = places()[i].heightFor(width);
}

void LazyListWidget::Rows::arrange(const QRect& area) const {
    int y = m_owner.top(m_owner.m_first);
    for (size_t i = 0; i < places().size(); ++i) {
        const int height = m_owner.m_heights[size_t(m_owner.m_first) + i];
        places()[i].setGeometry({area.x(), y, area.width(), height});
        y += height + m_owner.m_list.gap;
    }
}

}  // namespace ui
