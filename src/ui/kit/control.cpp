#include "ui/kit/control.h"

#include <QKeyEvent>

namespace ui {

Control::Control() {
    setFocusPolicy(Qt::StrongFocus);
    setCursor(Qt::PointingHandCursor);
    setAttribute(Qt::WA_Hover);
    connect(this, &QAbstractButton::clicked, this, [this] { m_action(this); });
}

void Control::setAction(const Action& action) {
    m_action = action;
    setEnabled(bool(action));
}

bool Control::event(QEvent* event) {
    if (event->type() == QEvent::HoverEnter) hover.to(1);
    if (event->type() == QEvent::HoverLeave) hover.to(0);
    return QAbstractButton::event(event);
}

void Control::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
        if (!event->isAutoRepeat()) click();
        return;
    }
    // Arrows belong to the list or menu around the control.
    if (event->key() == Qt::Key_Space) return QAbstractButton::keyPressEvent(event);
    event->ignore();
}

void Control::focusInEvent(QFocusEvent* event) {
    m_showsFocus = event->reason() != Qt::MouseFocusReason && event->reason() != Qt::PopupFocusReason;
    QAbstractButton::focusInEvent(event);
    update();
}

void Control::focusOutEvent(QFocusEvent* event) {
    m_showsFocus = false;
    QAbstractButton::focusOutEvent(event);
    update();
}

void Control::changeEvent(QEvent* event) {
    if (event->type() == QEvent::EnabledChange) {
        if (!isEnabled()) hover.jump(0);
        setCursor(isEnabled() ? Qt::PointingHandCursor : Qt::ArrowCursor);
    }
    QAbstractButton::changeEvent(event);
}

}  // namespace ui
