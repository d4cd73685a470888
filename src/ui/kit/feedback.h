#pragma once
#include "ui/kit/boxes.h"
#include "ui/kit/paint.h"

/// What tells that something is going on.
namespace ui {

/// How much of a circle is done. Without a part an arc turns, as long as it is painted again.
void drawRing(QPainter& painter, const QRectF& area, std::optional<double> part, const QColor& ink);

class ProgressWidget : public QWidget {
public:
    void show(std::optional<double> part, bool ring, int size, QColor ink);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent*) override;
    void timerEvent(QTimerEvent*) override { update(); }
    void showEvent(QShowEvent*) override { animate(); }
    void hideEvent(QHideEvent*) override { animate(); }

private:
    void animate();
    std::optional<double> m_part;
    bool m_ring = false;
    int m_size = 4;
    QColor m_ink;
    int m_timer = 0;
};

/// How far something is, from 0 to 1; without a value it only shows that it goes on.
struct ProgressBar {
    std::optional<double> part;
    int thickness = 4;
    QColor color = color::text;
    UI_ELEMENT(ProgressWidget)
    bool operator==(const ProgressBar&) const = default;
};
struct ProgressRing {
    std::optional<double> part;
    int size = 24;
    QColor color = color::text;
    UI_ELEMENT(ProgressWidget)
    bool operator==(const ProgressRing&) const = default;
};

struct CalloutWidget : RowWidget {
    QColor color;
    void paintEvent(QPaintEvent*) override;
};
/// A sentence that matters now, on a box tinted with its colour.
struct Callout {
    QString icon;
    QString text;
    QColor color = color::warn;
    UI_ELEMENT(CalloutWidget)
    bool operator==(const Callout&) const = default;
};

/// A count or dot at the upper right corner of a view; an empty text shows none.
struct Badge {
    View child;
    QString text;
    QColor color = color::error;
    UI_ELEMENT(StackWidget)
};

}  // namespace ui
