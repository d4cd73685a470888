#include "ui/kit/input_habit.h"

#include <QApplication>
#include <QKeyEvent>
#include <QStyleHints>

#include "ui/kit/control.h"
#include "ui/kit/fields.h"
#include "ui/kit/navigator.h"

namespace ui {

InputHabit& InputHabit::get() {
    static QPointer<InputHabit> habit;
    if (!habit) {
        habit = new InputHabit;
        habit->setParent(qApp);
    }
    return *habit;
}

InputHabit::InputHabit() { qApp->installEventFilter(this); }

namespace {
bool presses(int key) { return key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Space; }

/// A busy program hears of several presses at once. What one changed on the screens is there before the next one counts.
/// Nobody else gets a turn here: a task that goes on may end the very window that is pressed.
void showWhatChanged() {
    for (int turn = 0; turn < 2; ++turn) {  // a page is built, then the cursor goes to its place there
        QList<QPointer<QWidget>> due;
        for (QWidget* widget : QApplication::allWidgets())
            if (dynamic_cast<Screen*>(widget) || dynamic_cast<FieldWidget*>(widget)) due << widget;
        for (const QPointer<QWidget>& widget : due)
            if (widget) QCoreApplication::sendPostedEvents(widget, QEvent::MetaCall);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    }
}
}  // namespace

bool InputHabit::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::KeyPress) {
        keyboard = true;
        return watched->isWindowType() && answersTooSoon(*static_cast<QKeyEvent*>(event));
    }
    if (event->type() != QEvent::MouseButtonPress && event->type() != QEvent::MouseButtonDblClick) return false;
    if (watched->isWindowType()) {
        showWhatChanged();
        m_focus = QApplication::focusWidget();
    }
    auto* widget = qobject_cast<QWidget*>(watched);
    if (!widget || !event->spontaneous()) return false;  // it goes on to the parents of where it fell
    keyboard = false;
    const auto& press = *static_cast<QMouseEvent*>(event);
    if (press.button() == Qt::BackButton) {
        Navigator::of(widget).back();
        return true;
    }
    const QPointer<QWidget> focus = std::exchange(m_focus, nullptr);
    if (!answersTooSoon(press, widget)) return false;
    if (focus) focus->setFocus(Qt::OtherFocusReason);  // the press has moved it already
    return true;
}

void InputHabit::handedOn(const QWidget& heir, const QWidget& leaving) {
    for (Target* pressed : {&m_clicked, &m_entered}) {
        QWidget* const widget = pressed->widget;
        if (!widget || (widget != &heir && !heir.isAncestorOf(widget))) continue;
        const auto isLike = [&](const QWidget* other) {
            return dynamic_cast<const Control*>(other) && other->accessibleName() == pressed->name;
        };
        if (!isLike(&leaving) && std::ranges::none_of(leaving.findChildren<QWidget*>(), isLike)) continue;
        if (auto* button = qobject_cast<QAbstractButton*>(widget)) button->setDown(false);
        *pressed = Target();
    }
}

bool InputHabit::answersTooSoon(const QMouseEvent& press, QWidget* pressed) {
    const QPoint place = press.globalPosition().toPoint();
    const bool soon = press.timestamp() - m_clickedAt < quint64(QApplication::doubleClickInterval()) &&
                      (place - m_clickedPlace).manhattanLength() <= QGuiApplication::styleHints()->mouseDoubleClickDistance();
    m_clickedAt = press.timestamp();
    m_clickedPlace = place;
    const Target now(around<Control>(pressed));
    if ((soon || press.type() == QEvent::MouseButtonDblClick) && now != m_clicked) return true;
    m_clicked = now;
    return false;
}

bool InputHabit::answersTooSoon(const QKeyEvent& key) {
    if (presses(key.key()) || presses(m_key)) showWhatChanged();  // it may have moved the cursor
    const bool soon = key.isAutoRepeat() || key.timestamp() - m_keyAt < quint64(QApplication::doubleClickInterval());
    const bool again = presses(key.key()) && soon && m_key == key.key();
    m_key = key.key();
    m_keyAt = key.timestamp();
    const Target now(QApplication::focusWidget());
    if (again && now != m_entered) return true;
    m_entered = now;
    return false;
}

}  // namespace ui
