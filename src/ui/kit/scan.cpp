#include "ui/kit/scan.h"

#include <QApplication>
#include <QKeyEvent>

#include "ui/kit/fields.h"
#include "ui/kit/navigator.h"

namespace ui {
namespace {

constexpr quint64 scannersPace = 50;  // ms between two keys, at most
constexpr quint64 hiccup = 250;       // a scanner's radio may halt once amid a code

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
    bool finish();
    void forget() {
        m_code.clear();
        m_halted = false;
    }

    QString m_code;  // what came at a scanner's pace
    quint64 m_last = 0;
    bool m_halted = false;
    bool m_scanned = false;         // the last key ended a scan
    QPointer<FieldWidget> m_field;  // into which it was typed
    FieldWidget::Content m_before;  // what was there
};

/// True for keys that belong to a scan alone.
bool Scanner::hear(const QKeyEvent& key) {
    if (key.key() == Qt::Key_Shift) return false;  // for a capital letter
    const quint64 wait = key.timestamp() - m_last;
    const QString typed = key.text();
    const bool isEnd = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter || typed == "\n";  // some end with a line feed
    const bool halted = wait > scannersPace && wait <= hiccup && m_code.size() >= 3 && !isEnd && !m_halted;
    const bool fast = !key.isAutoRepeat() && (wait <= scannersPace || halted);
    m_last = key.timestamp();
    m_halted = m_halted || halted;
    if (isEnd) {
        if (fast && m_scanned) return true;  // some end with two
        m_scanned = fast && finish();
        forget();
        return m_scanned;
    }
    m_scanned = false;
    const bool isText = typed.size() == 1 && typed[0].isPrint() && !(key.modifiers() & (Qt::ControlModifier | Qt::MetaModifier));
    if (!isText || !fast) forget();
    if (!isText) return false;
    if (m_code.isEmpty()) {
        m_field = focusedField();
        if (m_field) m_before = m_field->content();
    }
    m_code += typed;
    return m_code.size() > 1 && key.key() == Qt::Key_Space && !m_field;  // which would press a button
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
    if (!taker) return !m_field && looksLikeCode(code);  // a scan presses no button
    if (m_field) m_field->putBack(m_before);
    taker->takeScan(code);
    return true;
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
