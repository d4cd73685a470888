#pragma once
#include "ui/kit/kit.h"

namespace ui {

struct TintedWidget : StackWidget {
    QColor color, border;
    int radius = 0;
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        drawSurface(painter, rect(), radius, color, border);
    }
};
/// A view on a plain colour.
struct Tinted {
    View child;
    QColor color;
    int radius = 0;
    QColor border = color::none;
    using Widget = TintedWidget;
    void update(TintedWidget& w) const {
        w.color = color;
        w.border = border;
        w.radius = radius;
        w.box.show(child);
        w.QWidget::update();
    }
    UI_MODIFIERS
};

}  // namespace ui
