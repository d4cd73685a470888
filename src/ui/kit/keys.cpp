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

namespace {
bool isDigit(quint32 sign) { return sign >= Qt::Key_0 && sign <= Qt::Key_9; }
}  // namespace

QKeySequence keysMeant(const QKeyEvent& event) {
    // Ctrl and the key of the 1 are Ctrl+1, also where that key alone writes "&", as in France.
    const quint32 native = event.nativeVirtualKey();
    const bool isNumbered = event.modifiers() & Qt::ControlModifier && isDigit(native);
    const int key = isNumbered ? int(native) : event.key() == Qt::Key_Enter ? int(Qt::Key_Return) : event.key();
    return QKeyCombination(event.modifiers() & ~Qt::KeypadModifier, Qt::Key(key));
}

QString digitMeant(const QKeyEvent& event) {
    const QString text = event.text();
    if (text.size() == 1 && isDigit(text[0].unicode())) return text;
    const quint32 native = event.nativeVirtualKey();
    return event.modifiers() == Qt::NoModifier && isDigit(native) ? QString(QChar(native)) : QString();
}

QChar signOnUsKeyboard(const QKeyEvent& event) {
#ifdef Q_OS_WIN
    constexpr quint32 first = 2;
#else
    constexpr quint32 first = 10;  // Linux counts the same places from 8
#endif
    constexpr std::u16string_view plain = u"1234567890-=  qwertyuiop[]  asdfghjkl;'` \\zxcvbnm,./",
                                  shifted = u"!@#$%^&*()_+  QWERTYUIOP{}  ASDFGHJKL:\"~ |ZXCVBNM<>?";
    static_assert(plain.size() == shifted.size());
    const quint32 place = event.nativeScanCode() - first;
    if (place >= plain.size()) return {};
    const QChar sign = (event.modifiers() & Qt::ShiftModifier ? shifted : plain)[place];
    return sign == ' ' ? QChar() : sign;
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
