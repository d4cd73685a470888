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
            return onlyLeadsOn(text.editor()) && !text.takesLines();
        case Qt::Key_Space:
            return !text.takesAmount() && at.cursor > 0 && at.anchor == at.cursor;
        case Qt::Key_Down:
            return text.isSearch();
        case Qt::Key_Backspace:
        case Qt::Key_Delete:
            return true;
        default:
            return key.matches(QKeySequence::Paste) || key.matches(QKeySequence::SelectAll) ||
                   (!isCommand && !key.text().isEmpty() && key.text()[0].isPrint());
    }
}

}  // namespace

Writing Writing::at(const QWidget* focus) {
    if (const auto* choice = dynamic_cast<const Aside*>(focus)) return choice->m_writing;
    const FieldWidget* const field = fieldOf(focus);
    if (!field) return {};
    Writing here{field->value(), field->content(), true};
    FieldWidget::Content& content = here.content;
    const bool waits = content.text.isEmpty() || content.text.endsWith(u' ');  // for words behind those that a choice wrote
    const bool isMarked = qAbs(content.anchor - content.cursor) == content.text.size();
    const bool isScanned = isMarked && !waits && field->takesCodes() && !field->isSearch();  // nobody types over it unseen
    here.isBegun = (field->isChosen() && !isScanned) || field->takesAmount() || waits;
    if (!here.isBegun) content.anchor = content.cursor = int(content.text.size());
    return here;
}

Aside::Aside() {
    // Once the finger is up: a keyboard on the screen would go with the cursor.
    connect(this, &QAbstractButton::clicked, this, [this] {
        FieldWidget* const text = hasFocus() && InputHabit::get().finger ? textToWrite() : nullptr;
        if (text && !text->visibleRegion().isEmpty()) writeOn(*text);
    });
}

/// Null once the choice itself wrote there: nobody adds to that unseen. An amount is typed anew.
FieldWidget* Aside::leftText() const {
    FieldWidget* const field = m_writing.text ? m_writing.text->field() : nullptr;
    if (!field || !field->isVisible() || !field->isEnabled() || field->window() != window()) return nullptr;
    return field->takesAmount() || field->content().text == m_writing.content.text ? field : nullptr;
}

/// As "Business" above a name does.
bool Aside::tellsOf(const FieldWidget& text) { return textsBelow().value(0) == text.editor(); }

/// Where nobody wrote yet, only a choice that tells of the text leads there.
FieldWidget* Aside::textToWrite() {
    FieldWidget* const text = writesOn ? leftText() : nullptr;
    return text && (m_writing.isBegun || tellsOf(*text)) ? text : nullptr;
}

void Aside::writeOn(FieldWidget& text) {
    text.writeOn(m_writing.content);
    InputHabit::get().cameBackTo(*text.editor());
}

void Aside::keyPressEvent(QKeyEvent* event) {
    FieldWidget* const text = textToWrite();
    const bool isArrow = event->key() == Qt::Key_Left || event->key() == Qt::Key_Right;
    const bool corrects = text && isArrow && !text->takesAmount() && tellsOf(*text);  // else it leads to the next choice
    if (!text || (!corrects && !isMeantFor(*text, m_writing.content, *event))) return Control::keyPressEvent(event);
    writeOn(*text);
    QCoreApplication::sendEvent(text->editor(), event);
}

void Aside::focusInEvent(QFocusEvent* event) {
    const Qt::FocusReason reason = event->reason();
    const bool isBack = reason == Qt::PopupFocusReason || reason == Qt::ActiveWindowFocusReason;  // after a question
    if (!isBack) m_writing = reason == Qt::MouseFocusReason ? InputHabit::get().writing() : Writing();
    Control::focusInEvent(event);
}

/// Up to the next control.
QList<QWidget*> Aside::textsBelow() {
    auto* const layer = around<Layer>(this);
    QWidget* const root = layer ? layer : window();
    QList<QWidget*> texts;
    QWidget* stop = nextTabStop(root, this, true);
    for (; fieldOf(stop) && !texts.contains(stop); stop = nextTabStop(root, stop, true)) texts << stop;
    return texts;
}

/// Who wrote in a text right below the choice goes on behind it, unless one above it is still empty: the next letter would
/// replace what stands there.
QWidget* Aside::textForTab() {
    const FieldWidget* const text = leftText();
    const QList<QWidget*> texts = text ? textsBelow() : QList<QWidget*>();
    const qsizetype written = text ? texts.indexOf(text->editor()) : -1;
    for (qsizetype i = 0; i <= written; ++i)
        if (fieldOf(texts[i])->content().text.isEmpty()) return texts[i];
    return written < 0 ? nullptr : texts.value(written + 1);
}

bool Aside::focusNextPrevChild(bool next) {
    QWidget* const text = next ? textForTab() : nullptr;
    if (!text) return Control::focusNextPrevChild(next);
    text->setFocus(Qt::TabFocusReason);
    reveal(text);
    return true;
}

}  // namespace ui
