#pragma once
#include "ui/kit/kit.h"

namespace ui {

struct TintedWidget : StackWidget {
    QColor color;
    int radius = 0;
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        drawSurface(painter, rect(), radius, color);
    }
};
/// A view on a plain colour.
struct Tinted {
    View child;
    QColor color;
    int radius = 0;
    using Widget = TintedWidget;
    void update(TintedWidget& w) const {
        w.color = color;
        w.radius = radius;
        w.box.show(child);
        w.QWidget::update();
    }
    UI_MODIFIERS
};

}  // namespace ui
