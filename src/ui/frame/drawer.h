#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// A view that comes in from the left edge and goes back there, over 160 ms.
struct Drawer {
    View child;
    bool open = false;
    bool modal = false;  // it lies over the rest: the keyboard stays inside while it is open
    int breadth = 240;
    UI_ELEMENT(class DrawerWidget)
};

class DrawerWidget : public QWidget {
public:
    DrawerWidget();
    void show(const Drawer& drawer);
    QSize sizeHint() const override { return {qRound(m_width * m_part), 0}; }

protected:
    bool focusNextPrevChild(bool next) override;
    void resizeEvent(QResizeEvent*) override { arrange(); }

private:
    void slideTo(double part);
    void arrange();
    void takeFocus();
    void returnFocus();

    StackWidget* m_content;
    QVariantAnimation m_motion;
    FocusPlace m_focusBefore;
    int m_width = 0;
    double m_part = 0;  // how much of it is in
    bool m_open = false, m_modal = false;
};

}  // namespace ui
