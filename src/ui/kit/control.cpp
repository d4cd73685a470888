#include "ui/kit/control.h"

#include <QAccessible>
#include <QApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QScrollArea>

#include "ui/kit/navigator.h"

namespace ui {
namespace {

/// Whether the user works with the keyboard just now; only then a ring marks the focus.
/// The mouse's back button leaves pages and dialogs wherever the pointer is.
class InputHabit : public QObject {
public:
    InputHabit() { qApp->installEventFilter(this); }
    bool keyboard = false;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() == QEvent::KeyPress) keyboard = true;
        if (event->type() != QEvent::MouseButtonPress) return false;
        keyboard = false;
        const auto* widget = qobject_cast<QWidget*>(watched);
        if (!widget || static_cast<QMouseEvent*>(event)->button() != Qt::BackButton) return false;
        Navigator::of(widget).back();
        return true;
    }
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
