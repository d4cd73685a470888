#pragma once
#include <QTransform>

/// From where one looks at a board: what of it is on the screen, and how large.
struct BoardLens {
    QPointF center;          ///< the board's point in the middle of the view
    double scale = 0.1;      ///< pixels a mil
    bool fromBelow = false;  ///< the bottom is looked at; the point in the middle stays when this changes
    bool mirrored = false;   ///< the file stores the board upside down
    int turns = 0;           ///< clockwise, a quarter each

    static BoardLens fitting(const QRectF& bounds, QSizeF view);
    QTransform toView(QSizeF view) const;
    QPointF toBoard(QPointF at, QSizeF view) const { return toView(view).inverted().map(at); }
    /// The point under `at` stays where it is.
    BoardLens zoomed(double factor, QPointF at, QSizeF view) const;
    BoardLens moved(QPointF by, QSizeF view) const;
    bool operator==(const BoardLens&) const = default;
};
