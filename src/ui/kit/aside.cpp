#include "ui/kit/aside.h"

#include <QCoreApplication>
#include <QKeyEvent>

#include "ui/kit/focus.h"
#include "ui/kit/input_habit.h"
#include "ui/kit/layer.h"

namespace ui {
namespace {

FieldWidget* fieldOf(const QWidget* editor) {
    auto* const field = around<FieldWidget>(editor);
    return field && field->editor() == editor ? field : nullptr;
}

/// What writes, and what leads on from the text. A blank only goes on with words: elsewhere it presses the choice again.
bool isMeantFor(const FieldWidget& text, const FieldWidget::Content& at, const QKeyEvent& key) {
    const bool isCommand = (key.modifiers() & (Qt::ControlModifier | Qt::AltModifier)) == Qt::ControlModifier;  // no AltGr
    switch (key.key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
            return onlyLeadsOn(text.editor());
        case Qt::Key_Space:
            return !text.takesAmount() && at.cursor > 0 && at.anchor == at.cursor;
        case Qt::Key_Down:
            return text.isSearch();
        case Qt::Key_Backspace:
        case Qt::Key_Delete:
            return true;
        default:
            return key.matches(QKeySequence::Paste) || (!isCommand && !key.text().isEmpty() && key.text()[0].isPrint());
    }
}

}  // namespace

Writing Writing::at(const QWidget* focus) {
    if (const auto* choice = dynamic_cast<const Aside*>(focus)) return choice->m_writing;
    const FieldWidget* const field = fieldOf(focus);
    if (!field) return {};
    // In a dialog that just opened the cursor stands in a name that nobody means to change.
    const FieldWidget::Content content = field->content();
    const bool isWritten = field->isChosen() || field->takesAmount() || content.text.isEmpty();
    return isWritten ? Writing{field->value(), content} : Writing();
}

Aside::Aside() {
    // Once the finger is up: a keyboard on the screen would go with the cursor.
    connect(this, &QAbstractButton::clicked, this, [this] {
        FieldWidget* const text = hasFocus() && InputHabit::get().finger ? writtenText() : nullptr;
        if (text && !text->visibleRegion().isEmpty()) writeOn(*text);
    });
}

/// Null once the choice itself wrote there: nobody adds to that unseen. An amount is typed anew.
FieldWidget* Aside::writtenText() const {
    FieldWidget* const field = m_writing.text ? m_writing.text->field() : nullptr;
    if (!field || !field->isVisible() || !field->isEnabled() || field->window() != window()) return nullptr;
    return field->takesAmount() || field->content().text == m_writing.content.text ? field : nullptr;
}

void Aside::writeOn(FieldWidget& text) {
    text.writeOn(std::exchange(m_writing, {}).content);
    InputHabit::get().cameBackTo(*text.editor());
}

void Aside::keyPressEvent(QKeyEvent* event) {
    FieldWidget* const text = writtenText();
    if (!text || !isMeantFor(*text, m_writing.content, *event)) return Control::keyPressEvent(event);
    writeOn(*text);
    QCoreApplication::sendEvent(text->editor(), event);
}

void Aside::focusInEvent(QFocusEvent* event) {
    if (event->reason() == Qt::MouseFocusReason) m_writing = InputHabit::get().writing();
    Control::focusInEvent(event);
}

void Aside::focusOutEvent(QFocusEvent* event) {
    if (event->reason() <= Qt::BacktabFocusReason) m_writing = {};
    Control::focusOutEvent(event);
}

/// Who filled in the texts right below the choice goes on behind them: the next letter would replace what stands there.
QWidget* Aside::textForTab() {
    const FieldWidget* const text = writtenText();
    auto* const layer = around<Layer>(this);
    const auto textBelow = [root = layer ? layer : window()](QWidget* stop) {
        QWidget* const next = nextTabStop(root, stop, true);
        return fieldOf(next) ? next : nullptr;
    };
    QWidget* below = text ? textBelow(this) : nullptr;
    while (below && below != text->editor()) below = textBelow(below);
    return below && !text->content().text.isEmpty() ? textBelow(below) : below;
}

bool Aside::focusNextPrevChild(bool next) {
    QWidget* const text = next ? textForTab() : nullptr;
    if (!text) return Control::focusNextPrevChild(next);
    text->setFocus(Qt::TabFocusReason);
    reveal(text);
    return true;
}

}  // namespace ui
