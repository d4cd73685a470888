#pragma once
#include <QKeySequence>

#include "ui/kit/action.h"
#include "ui/kit/boxes.h"
#include "ui/kit/paint.h"

namespace ui {

/// The keys as shortcuts name them, whichever keyboard has them.
QKeySequence keysMeant(const QKeyEvent& event);
/// The digit of a key, also where it alone writes another sign, as in the top row in France; empty: it has none.
QString digitMeant(const QKeyEvent& event);
/// What the key in this place writes on a US keyboard; none: nothing, or the same everywhere.
QChar signOnUsKeyboard(const QKeyEvent& event);

class KeysWidget : public QWidget {
public:
    StackLayout box{this};
    std::vector<std::pair<QKeySequence, Action>> keys;
    bool ring = true;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    void focusInEvent(QFocusEvent*) override { update(); }
    void focusOutEvent(QFocusEvent*) override { update(); }
    void paintEvent(QPaintEvent*) override;
};

/// What keys do while the focus is within a view, unless the control that has it takes them itself.
/// With a label the view takes the focus as a whole: one stop for Tab, whatever it holds.
struct Keys {
    View child;
    std::vector<std::pair<QKeySequence, Action>> keys;
    QString label = {};
    bool ring = true;  // false: something within the view tells where the focus is
    UI_ELEMENT(KeysWidget)
};

}  // namespace ui
