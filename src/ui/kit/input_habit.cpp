#include "ui/kit/input_habit.h"

#include <QApplication>
#include <QKeyEvent>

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

/// Of presses and keys it is asked first whether they count.
bool isDeed(const QObject& watched, const QEvent& event) {
    switch (event.type()) {
        case QEvent::Wheel:
        case QEvent::MouseButtonRelease: return true;
        case QEvent::Show:
        case QEvent::Resize: return watched.isWindowType();
        default: return false;
    }
}
}  // namespace

bool InputHabit::eventFilter(QObject* watched, QEvent* event) {
    if (isDeed(*watched, *event)) m_sinceDeed.start();
    if (event->type() == QEvent::UpdateRequest) lookUnderHand();  // a frame is about to be painted
    if (event->type() == QEvent::KeyPress) m_held = InPlace(around<FieldWidget>(QApplication::focusWidget()));
    if (event->type() == QEvent::Wheel) m_held = InPlace();
    if (event->type() == QEvent::Wheel) m_clickedIn.clear(), m_shown = m_clicked;  // who scrolls sees what comes
    if (event->type() == QEvent::KeyPress) {
        keyboard = true;
        const bool isTooSoon = watched->isWindowType() && answersTooSoon(*static_cast<QKeyEvent*>(event));
        m_sinceDeed.start();
        return isTooSoon;
    }
    if (event->type() != QEvent::MouseButtonPress && event->type() != QEvent::MouseButtonDblClick) return false;
    if (watched->isWindowType()) {
        showWhatChanged();
        lookUnderHand();
        m_focus = QApplication::focusWidget();
        m_isHand = true;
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
    if (!answersTooSoon(press, widget, std::exchange(m_isHand, false))) return false;
    if (focus) focus->setFocus(Qt::OtherFocusReason);  // the press has moved it already
    return true;
}

void InputHabit::handedOn(const QWidget& heir, const QWidget& leaving) {
    for (Target* pressed : {&m_clicked, &m_shown, &m_entered}) {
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

/// Keeps what was clicked under the hand and what is typed in before the eyes, or notes what came there.
void InputHabit::lookUnderHand() {
    constexpr int answers = 2000;  // ms: what comes later has nothing to do with the deed, and shall be seen
    if (m_sinceDeed.isValid() && m_sinceDeed.elapsed() < answers) m_held.keep();
    if (!m_clickedIn) return;

    const QWidget *modal = QApplication::activeModalWidget(), *window = modal ? modal : m_clickedIn.data();
    const Target now(around<Control>(window->childAt(window->mapFromGlobal(m_clickedPlace))));
    if (now == m_shown) return;
    m_shown = now;
    m_shownAfter = m_sinceClick.elapsed();
}

bool InputHabit::answersTooSoon(const QMouseEvent& press, QWidget* pressed, bool isHand) {
    // Longer than a slow double click takes, shorter than it takes to read a button and to press it.
    const int toBeSeen = qMax(700, QApplication::doubleClickInterval());
    constexpr int trembles = 12;  // px
    const QPoint place = press.globalPosition().toPoint();
    auto* const control = around<Control>(pressed);
    if (isHand && control && control->tookPlace(pressed->window()->mapFromGlobal(place))) return true;
    const Target now(control);
    const bool isNew = m_shown != m_clicked && press.timestamp() - m_clickedAt < quint64(m_shownAfter + toBeSeen);
    if (isNew && now != m_clicked && (place - m_clickedPlace).manhattanLength() <= trembles) return true;
    m_clicked = m_shown = now;
    m_clickedIn = pressed->window();
    m_clickedPlace = place;
    m_clickedAt = press.timestamp();
    m_sinceClick.start();
    m_sinceDeed.start();
    m_held = InPlace(now.widget);
    return false;
}

bool InputHabit::answersTooSoon(const QKeyEvent& key) {
    if (presses(key.key()) || presses(m_key)) showWhatChanged();  // it may have moved the cursor
    const bool soon = key.isAutoRepeat() || key.timestamp() - m_keyAt < quint64(QApplication::doubleClickInterval());
    const bool again = presses(key.key()) && soon && m_key == key.key();
    constexpr quint64 betweenLetters = 1000;  // ms, of a slow hand
    const bool goesOn = m_writes && key.timestamp() - m_keyAt < betweenLetters, isBlank = goesOn && key.key() == Qt::Key_Space;
    const QChar sign = key.text().isEmpty() ? QChar() : key.text()[0];
    m_writesWords = (goesOn && m_writesWords) || sign.isLetter();  // digits alone may be a PIN
    m_writes = isBlank || (key.key() != Qt::Key_Space && sign.isPrint());
    m_endsLine = goesOn && m_writesWords && presses(key.key());
    m_key = key.key();
    m_keyAt = key.timestamp();
    const Target now(QApplication::focusWidget());
    auto* const control = dynamic_cast<Control*>(now.widget.data());
    if (control && presses(key.key()) && control->tookPlace(control->mapTo(control->window(), control->rect().center())))
        return true;
    if (control && isBlank) return true;
    if (again && now != m_entered) return true;
    m_entered = now;
    return false;
}

}  // namespace ui
