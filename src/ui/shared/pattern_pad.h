#pragma once
#include "ui/kit/kit.h"

/// Unlock patterns: the dots of a 3 × 3 grid, numbered 1 to 9 row by row, in the order
/// in which they are joined. Jobs store them as "1-2-3-6-9".
namespace ui {

using Dots = QList<int>;

/// Lets the customer draw the pattern; the text to store, empty when it was cancelled.
Task<QString> capturePattern(Caller from);

Dots parsePattern(const QString& text);
/// The dots with one more, and with the one that the line to it passes over.
Dots withDot(Dots dots, int dot);

/// Draws a pattern into a square.
struct PatternPainter {
    Dots dots;
    std::optional<QPointF> finger = {};  ///< where the line goes on from the last dot
    void paint(QPainter& painter, double side) const;
};

/// A stored pattern as a small picture.
View patternPicture(const QString& pattern, int side = 72);

class PatternPadWidget : public QWidget, public FollowsFingers {
public:
    PatternPadWidget();
    void show(const struct PatternPad& pad);
    QSize sizeHint() const override { return {280, 280}; }

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent*) override { update(); }
    void focusOutEvent(QFocusEvent*) override { update(); }
    void paintEvent(QPaintEvent*) override;

private:
    std::optional<int> dotAt(QPointF point) const;
    void track(QPointF point);
    void change(const Dots& dots);

    Dots m_dots;
    QPointF m_pressed;
    std::optional<QPointF> m_finger;  // while a line is drawn
    Handler<Dots> m_onChanged;
};

/// Takes a pattern: a line drawn through the dots begins anew, a tap or a digit adds one dot.
struct PatternPad {
    QString label;  // its accessible name
    Dots dots;
    Handler<Dots> onChanged;
    UI_ELEMENT(PatternPadWidget)
};

}  // namespace ui
