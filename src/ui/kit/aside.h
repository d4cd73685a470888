#pragma once
#include "ui/kit/control.h"
#include "ui/kit/fields.h"

namespace ui {

/// Where somebody writes.
struct Writing {
    QPointer<TextValue> text;
    FieldWidget::Content content;
    /// With the cursor there: in a text, or at a choice that was clicked meanwhile.
    static Writing at(const QWidget* focus);
};

/// A choice beside texts: a chip, a switch. Whoever clicks it while they write goes on writing; all other keys are the choice's.
class Aside : public Control {
public:
    Aside();

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    friend struct Writing;
    FieldWidget* writtenText() const;
    QWidget* textForTab();
    void writeOn(FieldWidget& text);
    Writing m_writing;  // until the focus leaves the choice for more than a question
};

}  // namespace ui
