#include "ui/kit/canvas.h"

#include <QApplication>
#include <QGraphicsOpacityEffect>
#include <QLabel>
#include <QMimeData>
#include <QMouseEvent>
#include <QUrl>

#include "ui/kit/input_habit.h"
#include "ui/kit/scroll.h"

namespace ui {
void Canvas::update(CanvasWidget& w) const { w.show(*this); }

void CanvasWidget::show(const Canvas& canvas) {
    if (std::exchange(m_size, canvas.size) != canvas.size) updateGeometry();
    const bool changed = !canvas.state.isValid() || canvas.state != m_state;
    m_state = canvas.state;
    m_paint = canvas.paint;
    m_onPress = canvas.onPress;
    m_onMove = canvas.onMove;
    m_onRelease = canvas.onRelease;
    m_onLeave = canvas.onLeave;
    setMouseTracking(bool(m_onMove));
    setAttribute(Qt::WA_TransparentForMouseEvents, !m_onPress && !m_onMove && !m_onRelease && !m_onLeave);  // a mere picture
    if (changed) update();
}
void CanvasWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    if (m_paint) guarded(this, [&] { m_paint(painter, size()); });
}
void CanvasWidget::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton || !m_onPress) return event->ignore();
    m_onPress(this, event->position());
}
void CanvasWidget::mouseMoveEvent(QMouseEvent* event) {
    if (!m_onMove) return event->ignore();
    m_onMove(this, event->position());
}
void CanvasWidget::mouseReleaseEvent(QMouseEvent* event) {
    if (!m_onRelease) return event->ignore();  // a button around the picture waits for it
    m_onRelease(this, event->position());
}

// ---- dropping ------------------------------------------------------------------------------

void DropArea::update(DropWidget& w) const {
    w.onFiles = onFiles;
    w.onItem = onItem;
    w.accepts = accepts;
    w.tint = tint;
    w.box.show(child);
}

void DropWidget::dragEnterEvent(QDragEnterEvent* event) {
    if (!onFiles || !event->mimeData()->hasUrls()) return event->ignore();
    event->acceptProposedAction();
    light(true);
}

void DropWidget::dropEvent(QDropEvent* event) {
    light(false);
    event->acceptProposedAction();
    QStringList paths;
    for (const QUrl& url : event->mimeData()->urls())
        if (url.isLocalFile()) paths << url.toLocalFile();
    if (!paths.isEmpty()) onFiles(this, paths);
}

void DropWidget::paintEvent(QPaintEvent*) {
    if (m_over <= 0) return;
    QPainter painter(this);
    drawSurface(painter, rect(), 18, faded(tint, 0.15 * m_over), faded(tint, m_over));
}

// ---- dragging ---------------------------------------------------------------------------------

void Draggable::update(DragWidget& w) const {
    w.item = item;
    w.handle = handle;
    w.box.show(child);
}

DragWidget::DragWidget() {
    m_scrolling.callOnTimeout(this, [this] { carry(m_pointer); });
}

// The controls inside take the mouse, so the drag is noticed on its way to them.
void DragWidget::watch(QObject* child) {
    if (!child->isWidgetType()) return;
    child->installEventFilter(this);
    for (QObject* inner : child->children()) watch(inner);
}

bool DragWidget::event(QEvent* event) {
    if (event->type() == QEvent::ChildAdded) watch(static_cast<QChildEvent*>(event)->child());
    return follow(this, event) || QWidget::event(event);
}

bool DragWidget::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::ChildAdded) watch(static_cast<QChildEvent*>(event)->child());
    return follow(watched, event) || QWidget::eventFilter(watched, event);
}

bool DragWidget::isDraggedAt(const QWidget* pressed) const { return handle.isEmpty() || pressed->accessibleName() == handle; }

/// Returns true for what belongs to a drag and must not reach the control.
bool DragWidget::follow(QObject* pressed, QEvent* event) {
    const auto type = event->type();
    if (type != QEvent::MouseButtonPress && type != QEvent::MouseMove && type != QEvent::MouseButtonRelease) return false;
    const auto* mouse = static_cast<QMouseEvent*>(event);
    const QPoint at = mouse->globalPosition().toPoint();
    if (type == QEvent::MouseButtonPress) {
        if (mouse->button() == Qt::LeftButton && isDraggedAt(static_cast<QWidget*>(pressed))) m_from = at;
        return false;
    }
    if (type == QEvent::MouseButtonRelease) {
        m_from.reset();
        if (!m_ghost) return false;
        const QPointer<DropWidget> target = m_target;
        drop();
        if (target) target->onItem(target, item);
        return true;
    }
    if (!m_ghost && m_from && (at - *m_from).manhattanLength() >= QApplication::startDragDistance()) lift(pressed);
    if (!m_ghost) return false;
    carry(at);
    return true;
}

void DragWidget::carry(QPoint at) {
    m_pointer = at;
    const QPoint inWindow = window()->mapFromGlobal(at);
    m_ghost->move(inWindow - m_grip);
    DropWidget* target = nullptr;
    bool scrolls = false;
    for (QWidget* under = window()->childAt(inWindow); under; under = under->parentWidget()) {
        auto* area = dynamic_cast<DropWidget*>(under);
        if (!target && area && area->onItem && (!area->accepts || area->accepts(item))) target = area;
        auto* scroll = dynamic_cast<ScrollWidget*>(under);
        scrolls = scrolls || (scroll && scroll->scrollAtEdge(scroll->mapFromGlobal(at)));
    }
    hover(target);
    scrolls ? m_scrolling.start(16) : m_scrolling.stop();
}

/// Also when the card itself went away while it was carried.
void DragWidget::drop() {
    m_scrolling.stop();
    m_from.reset();
    hover(nullptr);
    if (m_ghost) m_ghost->deleteLater();
    m_ghost = nullptr;
    setGraphicsEffect(nullptr);
}

void DragWidget::lift(QObject* pressed) {
    InputHabit::get().scrolls();
    auto* ghost = new QLabel(window());
    ghost->setAttribute(Qt::WA_TransparentForMouseEvents);
    QPixmap picture(size() * devicePixelRatioF());
    picture.setDevicePixelRatio(devicePixelRatioF());
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setOpacity(0.92);
    painter.drawPixmap(0, 0, grab());
    painter.end();
    ghost->setPixmap(picture);
    ghost->resize(size());
    ghost->show();
    m_ghost = ghost;
    m_grip = mapFromGlobal(*m_from);
    auto* left = new QGraphicsOpacityEffect(this);
    left->setOpacity(0.3);
    setGraphicsEffect(left);
    for (QWidget* up = qobject_cast<QWidget*>(pressed); up && up != this; up = up->parentWidget())
        if (auto* control = qobject_cast<QAbstractButton*>(up)) control->setDown(false);
}

void DragWidget::hover(DropWidget* target) {
    if (m_target == target) return;
    if (m_target) m_target->light(false);
    m_target = target;
    if (target) target->light(true);
}

}  // namespace ui
