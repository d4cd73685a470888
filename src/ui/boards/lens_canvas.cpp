/*
 * Keeps the sight of something large and paints it without stalling the pointer. Look changes its
 * lens through setLens, which signals; the widget then repaints at once with its last image,
 * fitted to the new lens, while draw() has a worker paint a fresh one. Dragging, wheel and keys
 * take this same path. Assigning bounds signals nothing, so fit() has to follow where the whole
 * should be seen.
 */
#include "ui/boards/lens_canvas.h"

#include <QPainter>
#include <QWheelEvent>
#include <cmath>

#include "ui/pages.h"
#include "util/worker.h"

namespace ui {

// ---- from where one looks ----------------------------------------------------------------------

void Look::setLens(const BoardLens& lens) {
    if (lens == m_lens) return;
    m_lens = lens;
    emit m_notifier.changed();
}

void Look::setView(QSizeF view) {
    if (view.isEmpty() || view == m_view) return;
    // Both are asked while m_view still holds the old size. An empty old size counts as all in
    // sight, so the first real size fits the whole.
    const bool showedAll = m_view.isEmpty() || m_lens == fitted(), sawPlace = m_place && sees(*m_place);
    m_view = view;
    if (showedAll) return fit();
    if (!sawPlace || sees(*m_place)) return;
    BoardLens there = m_lens;
    there.center = *m_place;
    setLens(there);
}

BoardLens Look::fitted() const {
    // One or three quarter turns swap the sides: a view of 600 by 400 is fitted as 400 by 600.
    // Side, mirroring and turns are carried over, so that comparing m_lens with the result tells
    // whether the whole is in sight.
    const bool turned = m_lens.turns % 2;
    BoardLens all = BoardLens::fitting(bounds, turned ? m_view.transposed() : m_view);
    all.fromBelow = m_lens.fromBelow;
    all.mirrored = m_lens.mirrored;
    all.turns = m_lens.turns;
    return all;
}

void Look::fit() { setLens(fitted()); }

void Look::zoom(double factor) { setLens(m_lens.zoomed(factor, {m_view.width() / 2, m_view.height() / 2}, m_view)); }

void Look::turnOver() {
    BoardLens other = m_lens;
    other.fromBelow = !other.fromBelow;
    setLens(other);
}

void Look::turn() {
    BoardLens turned = m_lens;
    turned.turns = (turned.turns + 1) % 4;
    // Asked before the turned lens is set, because fitted() takes the turns from m_lens.
    const bool showedAll = m_lens == fitted();
    setLens(turned);
    if (showedAll) fit();
}

void Look::mirror() {
    BoardLens mirrored = m_lens;
    mirrored.mirrored = !mirrored.mirrored;
    setLens(mirrored);
}

void Look::goTo(const QRectF& area) {
    m_place = area.center();
    BoardLens there = m_lens;
    there.center = area.center();
    // A sixth of the view shows what lies around; what is near enough already stays so.
    const double near = BoardLens::fitting(area, m_view / 6).scale;
    const double whole = BoardLens::fitting(area, m_view).scale;
    // With near at 0.2 and whole at 1.2, a scale of 0.05 rises to 0.2, 3 falls to 1.2 and 0.7
    // stays. With near at 2, the lower limit is 0.5.
    there.scale = std::clamp(m_lens.scale, std::min(near, 0.5), std::max(whole, 1e-4));
    const QRectF sight(QPointF(), m_view);
    const QRectF shown = m_lens.toView(m_view).mapRect(area);
    if (there.scale == m_lens.scale && sight.adjusted(40, 40, -40, -40).contains(shown)) return;
    // At an edge, more of it is seen rather than what lies beyond.
    constexpr double margin = 60;
    // Half the view in board units, less 60 pixels. At scale 2, a view 600 wide gives 150 - 30 =
    // 120, so the centre stays 120 units inside the left and right bounds.
    const QSizeF half = (there.turns % 2 ? m_view.transposed() : m_view) / 2 / there.scale - QSizeF(margin, margin) / there.scale;
    // Where the bounds are narrower than the view the limits cross, which std::clamp does not
    // allow; the middle is taken then.
    const auto within = [](double wished, double from, double to) {
        return from < to ? std::clamp(wished, from, to) : (from + to) / 2;
    };
    there.center = {within(there.center.x(), bounds.left() + half.width(), bounds.right() - half.width()),
                    within(there.center.y(), bounds.top() + half.height(), bounds.bottom() - half.height())};
    setLens(there);
}

bool Look::take(const QKeyEvent& key) {
    constexpr double step = 80;
    static const QHash<int, QPointF> moves{
        {Qt::Key_Left, {step, 0}}, {Qt::Key_Right, {-step, 0}}, {Qt::Key_Up, {0, step}}, {Qt::Key_Down, {0, -step}}};
    // Shift is let through, since many keyboards need it for the plus.
    if (key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier)) return false;
    if (key.key() == Qt::Key_Plus)
        zoom(1.4);
    else if (key.key() == Qt::Key_Minus)
        zoom(1 / 1.4);
    else if (const auto move = moves.constFind(key.key()); move != moves.constEnd())
        setLens(m_lens.moved(*move, m_view));
    else
        return false;
    return true;
}

// ---- the widget ----------------------------------------------------------------------------------

LensCanvasWidget::LensCanvasWidget() {
    setFocusPolicy(Qt::StrongFocus);
    setAttribute(Qt::WA_OpaquePaintEvent);
}

void LensCanvas::update(LensCanvasWidget& widget) const { widget.show(*this); }

void LensCanvasWidget::show(const LensCanvas& canvas) {
    // A rebuild hands over the same Look again; only another one is listened to, or each change
    // would be handled several times.
    if (std::exchange(m_look, canvas.look) != canvas.look) {
        m_look->onChange(this, [this] {
            update();
            draw();
        });
        m_look->setView(size());
    }
    m_onPick = canvas.onPick;
    m_onMark = canvas.onMark;
    setCursor(m_onMark ? Qt::IBeamCursor : Qt::ArrowCursor);
    // Compared by pointer: the same painter starts no new painting, a new one always does.
    if (std::exchange(m_painter, canvas.painter) != canvas.painter) draw();
}

/// Paints what is shown now, and again when that has changed meanwhile.
Flow LensCanvasWidget::draw() {
    // One round runs at a time. A call during it only sets m_stale, and the loop then paints once
    // more with the newest lens, however many calls there were.
    m_stale = true;
    if (m_drawing) co_return;
    m_drawing = true;
    // The widget may be gone when the coroutine ends, hence the QPointer.
    const auto over = qScopeGuard([here = QPointer(this)] {
        if (here) here->m_drawing = false;
    });
    while (m_stale && m_painter && !size().isEmpty()) {
        m_stale = false;
        const BoardLens lens = m_look->lens();
        const QSize large = size() * 3 / 2;
        const double ratio = m_pixelRatio = devicePixelRatioF();
        const QImage image =
            co_await onWorker([painter = m_painter, lens, large, ratio] { return (*painter)(lens, large, ratio); });
        // Image and lens change together, because paintEvent() places the one by the other.
        m_image = image;
        m_imageLens = lens;
        update();
    }
}

void LensCanvasWidget::paintEvent(QPaintEvent*) {
    if (m_pixelRatio != devicePixelRatioF()) draw();  // the window was moved to another screen
    QPainter painter(this);
    painter.fillRect(rect(), Qt::black);
    if (!m_image.isNull()) {
        // From image to board by the lens it was painted with, then from board to widget by the
        // lens of now.
        const QTransform back = m_imageLens.toView(m_image.deviceIndependentSize()).inverted();
        const QTransform way = back * m_look->lens().toView(size());
        painter.setTransform(way);
        painter.drawImage(QPointF(), m_image);
        painter.resetTransform();
    }
    if (hasFocus()) {
        painter.setPen(QPen(color::focus, 1));
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }
}

void LensCanvasWidget::resizeEvent(QResizeEvent*) {
    if (!m_look) return;
    m_look->setView(size());
    // Needed even if the lens stayed the same, as the image is sized by the widget.
    draw();
}

void LensCanvasWidget::spread(double factor, QPointF at, QPointF way) {
    m_dragged = true;  // the finger that came first picks nothing as it leaves
    m_look->setLens(m_look->lens().moved(way, size()).zoomed(factor, at, size()));
}

void LensCanvasWidget::mousePressEvent(QMouseEvent* event) {
    m_grip = m_start = event->position();
    m_dragged = false;
}

void LensCanvasWidget::mouseMoveEvent(QMouseEvent* event) {
    const QPointF way = event->position() - m_grip;
    if (!m_dragged && way.manhattanLength() < 4) return;  // a hand is never quite still
    m_dragged = true;
    m_grip = event->position();
    if (m_onMark) {
        const auto to = [this](QPointF at) { return m_look->lens().toBoard(at, size()); };
        return m_onMark(this, QRectF(to(m_start), to(m_grip)));
    }
    m_look->setLens(m_look->lens().moved(way, size()));
}

void LensCanvasWidget::mouseReleaseEvent(QMouseEvent* event) {
    if (!m_dragged && m_onPick) m_onPick(this, m_look->lens().toBoard(event->position(), size()));
}

void LensCanvasWidget::wheelEvent(QWheelEvent* event) {
    // One notch is 120: forward scales by 1.25, back by 0.8, and the finer steps of a touchpad by
    // less.
    m_look->setLens(m_look->lens().zoomed(std::pow(1.25, event->angleDelta().y() / 120.0), event->position(), size()));
    event->accept();
}

/// A minus may belong to a number that is typed into the bench beside it.
void LensCanvasWidget::keyPressEvent(QKeyEvent* event) {
    Screen* const page = Caller(this).page();
    if (!(page && benchTakesKey(page, *event)) && !m_look->take(*event)) QWidget::keyPressEvent(event);
}

}  // namespace ui
