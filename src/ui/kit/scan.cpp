#include "ui/kit/scan.h"

#include <QApplication>
#include <QKeyEvent>

#include "ui/kit/fields.h"
#include "ui/kit/navigator.h"

namespace ui {
namespace {

constexpr quint64 scannersPace = 80;  // ms between two keys, on average
constexpr quint64 hiccup = 400;       // a scanner's radio, or the PC, may halt once amid a code, and again before Enter
constexpr quint64 busy = 2000;        // how late an Enter may come on a PC that has much to do

FieldWidget* focusedField() {
    QWidget* focus = QApplication::focusWidget();
    return focus ? dynamic_cast<FieldWidget*>(focus->parentWidget()) : nullptr;
}

Screen* screenOf(QWidget* widget) {
    while (widget && !dynamic_cast<Screen*>(widget)) widget = widget->parentWidget();
    return dynamic_cast<Screen*>(widget);
}

/// A form's only field for codes.
FieldWidget* codeFieldOf(const Screen& form) {
    FieldWidget* only = nullptr;
    for (QWidget* widget : form.findChildren<QWidget*>()) {
        auto* field = dynamic_cast<FieldWidget*>(widget);
        if (!field || !field->takesCodes() || !field->isEnabled() || !field->isVisibleTo(&form)) continue;
        if (std::exchange(only, field)) return nullptr;
    }
    return only;
}

/// Shift, Caps Lock and their like type nothing by themselves.
bool isModifier(const QKeyEvent& key) { return key.key() >= Qt::Key_Shift && key.key() <= Qt::Key_ScrollLock; }

std::function<bool(const QString&)> isKnown;

bool looksLikeNumber(const QString& typed) {
    const bool hasLetters = std::ranges::any_of(typed, [](QChar sign) { return sign.isLetter(); });
    return !hasLetters && !looksLikeCode(typed) && !(isKnown && isKnown(typed));
}

class Scanner : public QObject {
public:
    Scanner() : QObject(qApp) { qApp->installEventFilter(this); }

protected:
    /// A window hears each key once, before the widget with the focus does.
    bool eventFilter(QObject* watched, QEvent* event) override {
        return event->type() == QEvent::KeyPress && watched->isWindowType() && hear(*static_cast<QKeyEvent*>(event));
    }

private:
    bool hear(const QKeyEvent& key);
    bool isHeld(const QKeyEvent& key, quint64 wait);
    bool finish();
    bool keepOrDrop(const QString& code);
    bool isFast() const;
    void forget() {
        m_code.clear();
        m_took = m_longest = 0;
    }

    QString m_code;                     // what was typed without a long pause
    quint64 m_took = 0, m_longest = 0;  // its waits between two keys: all together, and the longest one
    quint64 m_last = 0;
    bool m_held = false;                // the last key came from a finger that stays down
    bool m_scanned = false;             // the last key ended a scan
    QPointer<FieldWidget> m_field;      // into which it was typed
    FieldWidget::Content m_before;      // what was there
};

/// True for keys that belong to a scan alone.
bool Scanner::hear(const QKeyEvent& key) {
    const quint64 wait = key.timestamp() - m_last;
    if (isModifier(key)) {
        if (wait <= scannersPace) m_last = key.timestamp();  // a slow scanner takes its time for a capital letter
        return false;
    }
    const QString typed = key.text();
    const bool isEnd = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter || typed == "\n";  // some end with a line feed
    m_last = key.timestamp();
    if (isEnd) {
        if (m_scanned && wait <= scannersPace) return true;  // some end with two
        // No hand typed such an amount that fast, however long the Enter takes on a busy PC.
        const bool isNoAmount = m_field && m_field->takesAmount() && !looksLikeNumber(m_code);
        m_scanned = isFast() && wait <= (isNoAmount ? busy : hiccup) && finish();
        forget();
        return m_scanned;
    }
    m_scanned = false;
    const bool isText = typed.size() == 1 && typed[0].isPrint() && !(key.modifiers() & (Qt::ControlModifier | Qt::MetaModifier));
    if (!isText || isHeld(key, wait) || wait > hiccup) forget();
    if (!isText) return false;
    if (m_code.isEmpty()) {
        m_field = focusedField();
        if (m_field) m_before = m_field->content();
    } else {
        m_took += wait;
        m_longest = std::max(m_longest, wait);
    }
    m_code += typed;
    return m_code.size() > 1 && isFast() && key.key() == Qt::Key_Space && !m_field;  // which would press a button
}

/// A single key may come late at any place of the code: what is left of it would count as cash.
bool Scanner::isFast() const {
    const auto waits = quint64(std::max<qsizetype>(m_code.size(), 1)) - 1;
    return waits < 3 ? m_took <= waits * scannersPace : m_took - m_longest <= (waits - 1) * scannersPace;
}

/// A scanner's double digit is told as a repeated key too, but no held key repeats that soon.
bool Scanner::isHeld(const QKeyEvent& key, quint64 wait) {
    m_held = key.isAutoRepeat() && (m_held || wait > scannersPace);
    return m_held;
}

bool Scanner::finish() {
    const QString code = m_code.trimmed();
    if (code.size() < 3) return false;
    if (m_field && m_field->takesCodes()) {
        if (!looksLikeCode(code)) return false;
        m_field->putBack({code, 0, int(code.size())});  // in place of what was there
        return !m_field->submits();
    }
    QWidget* window = QApplication::activeWindow();
    Screen* taker = window ? Navigator::of(window).takerOf(code) : nullptr;
    Screen* form = screenOf(QApplication::focusWidget());
    if (FieldWidget* field = form && form != taker && looksLikeCode(code) ? codeFieldOf(*form) : nullptr) {
        if (m_field) m_field->putBack(m_before);
        field->putBack({code, 0, int(code.size())});
        return true;
    }
    if (!taker) return keepOrDrop(code);
    if (m_field) m_field->putBack(m_before);
    taker->takeScan(code);
    return true;
}

/// Nobody takes the code. It is no number, and it neither presses a button nor confirms a form; a text may hold it, and a
/// field with an Enter of its own, such as a search, goes on with it.
bool Scanner::keepOrDrop(const QString& code) {
    if (!m_field) return !focusedField();  // unless its first letter opened a search
    if (m_field->takesAmount()) {
        if (looksLikeNumber(code)) return false;
        m_field->putBack(m_before);
        return true;
    }
    return looksLikeCode(code) && !m_field->submits() && qobject_cast<QLineEdit*>(m_field->editor());
}

}  // namespace

bool looksLikeCode(const QString& text) {
    int letters = 0, digits = 0;
    for (const QChar sign : text) {
        if (sign.isDigit())
            ++digits;
        else if (sign.isLetter())
            ++letters;
        else if (sign != '-' && sign != '_' && sign != '/')
            return false;
    }
    return digits >= 8 || (digits && letters && text.size() >= 6);
}

void setKnownCodes(std::function<bool(const QString&)> knows) { isKnown = std::move(knows); }

bool handScan(QWidget* window, const QString& code) {
    Screen* taker = window ? Navigator::of(window).takerOf(code) : nullptr;
    if (taker) taker->takeScan(code);
    return taker;
}

void watchScanner() {
    static QPointer<Scanner> scanner;
    if (!scanner) scanner = new Scanner;
}

}  // namespace ui
