#include "ui/kit/keys.h"

#include <QKeyEvent>

namespace ui {

void Keys::update(KeysWidget& w) const {
    w.keys = keys;
    w.setAccessibleName(label);
    w.setFocusPolicy(label.isEmpty() ? Qt::NoFocus : Qt::StrongFocus);
    w.box.show(child);
    if (std::exchange(w.ring, ring) != ring) w.QWidget::update();
}

QKeySequence keysMeant(const QKeyEvent& event) {
    // Ctrl and the key of the 1 are Ctrl+1, also where that key alone writes "&", as in France.
    const quint32 native = event.nativeVirtualKey();
    const bool isDigit = event.modifiers() & Qt::ControlModifier && native >= Qt::Key_0 && native <= Qt::Key_9;
    const int key = isDigit ? int(native) : event.key() == Qt::Key_Enter ? int(Qt::Key_Return) : event.key();
    return QKeyCombination(event.modifiers() & ~Qt::KeypadModifier, Qt::Key(key));
}

void KeysWidget::keyPressEvent(QKeyEvent* event) {
    const QKeySequence pressed = keysMeant(*event);
    const bool isEnter = pressed[0].key() == Qt::Key_Return;
    for (const auto& [wanted, action] : keys) {
        if (wanted.matches(pressed) != QKeySequence::ExactMatch) continue;
        if (!isEnter || !event->isAutoRepeat()) action(this);  // a key held down opens nothing twice
        return;
    }
    QWidget::keyPressEvent(event);
}

/// Tab may lead elsewhere than to what comes next.
bool KeysWidget::focusNextPrevChild(bool next) {
    for (const auto& [wanted, action] : keys)
        if (next && action && wanted == QKeySequence(Qt::Key_Tab)) return action(this), true;
    return QWidget::focusNextPrevChild(next);
}

void KeysWidget::paintEvent(QPaintEvent*) {
    if (!ring || !hasFocus()) return;
    QPainter painter(this);
    drawFocusRing(painter, rect(), 20);
}

}  // namespace ui
