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
    ScrollWidget* scroll = nullptr;
    for (QWidget* up = parentWidget(); up && !scroll; up = up->parentWidget()) scroll = dynamic_cast<ScrollWidget*>(up);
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
        int first = 0, y = 0;
        while (first < m_list.count && y + m_heights[size_t(first)] < view.top() - ahead)
            y += m_heights[size_t(first++)] + m_list.gap;
        int end = first;
        for (int at = y; end < m_list.count && at < view.bottom() + ahead; ++end) at += m_heights[size_t(end)] + m_list.gap;
        if (!m_stale && first == m_first && end == m_first + m_rows.count()) break;

        int anchor = first;
        for (int at = y; anchor < end && at + m_heights[size_t(anchor)] <= view.top(); ++anchor)
            at += m_heights[size_t(anchor)] + m_list.gap;
        const int anchorTop = anchor < m_list.count ? top(anchor) : 0;

        Views rows;
        guarded(this, [&] {
            for (int i = first; i < end; ++i) rows.push_back(m_list.row(i).keyed(QString::number(i)));
        });
        m_stale = false;
        m_first = first;
        m_rows.show(rows);
        m_rows.measure(width());

        const int shift = (anchor < m_list.count ? top(anchor) : 0) - anchorTop;
        if (shift && m_scroll && view.top() > 0) {
            // The content has to be taller before the bar can follow.
            resize(width(), total());
            m_scroll->verticalScrollBar()->setMaximum(m_scroll->verticalScrollBar()->maximum() + qMax(0, shift));
            m_scroll->verticalScrollBar()->setValue(m_scroll->verticalScrollBar()->value() + shift);
        }
    }
    m_rows.setGeometry(rect());
    m_refreshing = false;
    if (total() != before) m_rows.invalidate();
    for (QWidget* up = parentWidget(); up; up = up->parentWidget())
        if (auto* ground = dynamic_cast<Ground*>(up)) return ground->survey();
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
