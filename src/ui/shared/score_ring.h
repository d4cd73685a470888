#pragma once
#include "ui/kit/kit.h"

/// How screens show the health of a device.
namespace ui {

QColor scoreColor(std::optional<int> score);

struct ScoreRingWidget : QWidget {
    std::optional<int> score;
    int size = 60;
    ScoreRingWidget() { setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed); }
    QSize sizeHint() const override { return {size, size}; }
    void paintEvent(QPaintEvent*) override;
};
/// A health score from 0 to 100, or "–".
struct ScoreRing {
    std::optional<int> score;
    int size = 60;
    UI_ELEMENT(ScoreRingWidget)
    bool operator==(const ScoreRing&) const = default;
};

}  // namespace ui
