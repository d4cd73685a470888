#include "ui/kit/control.h"

#include <QAccessible>
#include <QApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QScrollArea>

#include "ui/kit/navigator.h"

namespace ui {
namespace {

/// How the user works just now. Only with the keyboard a ring marks the focus. The mouse's back
/// button leaves pages and dialogs wherever the pointer is. The second press of a double click
/// counts only where the first one fell: a page or dialog may have come in between.
class InputHabit : public QObject {
public:
    InputHabit() { qApp->installEventFilter(this); }
    bool keyboard = false;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() == QEvent::KeyPress) keyboard = true;
        const bool isSecond = event->type() == QEvent::MouseButtonDblClick;
        if (event->type() != QEvent::MouseButtonPress && !isSecond) return false;
        auto* widget = qobject_cast<QWidget*>(watched);
        if (!widget || !event->spontaneous()) return false;  // it goes on to the parents of where it fell
        keyboard = false;
        if (static_cast<QMouseEvent*>(event)->button() == Qt::BackButton) {
            Navigator::of(widget).back();
            return true;
        }
        const QPointer<Control> control = controlAt(widget);
        if (isSecond) return control != m_pressed || (m_pressedOne && !m_pressed);
        m_pressed = control;
        m_pressedOne = control;
        return false;
    }

private:
    static Control* controlAt(QWidget* widget) {
        while (widget && !dynamic_cast<Control*>(widget)) widget = widget->parentWidget();
        return static_cast<Control*>(widget);
    }
    QPointer<Control> m_pressed;
    bool m_pressedOne = false;  // it may be gone since
};

InputHabit& inputHabit() {
    static QPointer<InputHabit> habit;
    if (!habit) {
        habit = new InputHabit;
        habit->setParent(qApp);
    }
    return *habit;
}

}  // namespace

Control::Control() {
    inputHabit();
    setFocusPolicy(Qt::StrongFocus);
    setCursor(Qt::PointingHandCursor);
    setAttribute(Qt::WA_Hover);
    connect(this, &QAbstractButton::clicked, this, [this] { m_action(this); });
}

void Control::setAction(const Action& action) {
    m_action = action;
    setEnabled(bool(action));
}

void Control::setOptionalAction(const Action& action) {
    m_action = action;
    setFocusPolicy(action ? Qt::StrongFocus : Qt::NoFocus);
    setCursor(action ? Qt::PointingHandCursor : Qt::ArrowCursor);
    if (!action) hover.to(0);
}

bool Control::event(QEvent* event) {
    if (event->type() == QEvent::HoverEnter && m_action) hover.to(1);
    if (event->type() == QEvent::HoverLeave) hover.to(0);
    if (event->type() == QEvent::DynamicPropertyChange &&
        static_cast<QDynamicPropertyChangeEvent*>(event)->propertyName() == "on") {
        QAccessible::State changed;
        changed.checked = true;
        QAccessibleStateChangeEvent told(this, changed);
        QAccessible::updateAccessibility(&told);
    }
    return QAbstractButton::event(event);
}

void Control::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
        if (!event->isAutoRepeat()) click();
        return;
    }
    if (event->key() == Qt::Key_Space) return QAbstractButton::keyPressEvent(event);
    const bool down = event->key() == Qt::Key_Down;
    if (!isRow() || (!down && event->key() != Qt::Key_Up) || event->modifiers()) return event->ignore();
    moveToRow(down);
}

/// The arrows go from row to row, past the controls within them.
void Control::moveToRow(bool down) {
    QWidget* list = parentWidget();
    while (list->parentWidget() && !list->isWindow() && !qobject_cast<QAbstractScrollArea*>(list)) list = list->parentWidget();
    QWidget* stop = this;
    do stop = nextTabStop(list, stop, down);
    while (stop && stop != this && !(dynamic_cast<Control*>(stop) && static_cast<Control*>(stop)->isRow()));
    if (!stop) return;
    stop->setFocus(Qt::TabFocusReason);
    reveal(stop);
}

void Control::focusInEvent(QFocusEvent* event) {
    m_showsFocus = event->reason() != Qt::MouseFocusReason && inputHabit().keyboard;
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
