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

void KeysWidget::keyPressEvent(QKeyEvent* event) {
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    const QKeyCombination pressed(event->modifiers() & ~Qt::KeypadModifier, isEnter ? Qt::Key_Return : Qt::Key(event->key()));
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
