#pragma once
#include "ui/kit/boxes.h"
#include "ui/kit/paint.h"

namespace ui {

struct PaperWidget : QWidget {
    StackLayout box{this};
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        drawSurface(painter, rect(), 12, color::text);
    }
};

/// White as a printed document, which what stands on it belongs to.
struct PaperCard {
    View child;
    QMargins padding{20, 18, 20, 18};
    using Widget = PaperWidget;
    void update(PaperWidget& w) const {
        w.box.setContentsMargins(padding);
        w.box.show(child);
    }
    UI_MODIFIERS
};

namespace color {
inline constexpr QColor onPaper = argb(0xFF16181A);
inline constexpr QColor dimOnPaper = argb(0xFF5A5F66);
}  // namespace color

}  // namespace ui
