#include "boardview/board_lens.h"

#include <QRectF>
#include <algorithm>

namespace {
constexpr double smallest = 1e-4, largest = 100;
}

BoardLens BoardLens::fitting(const QRectF& bounds, QSizeF view) {
    const double width = std::max(bounds.width(), 1.0), height = std::max(bounds.height(), 1.0);
    const double scale = 0.94 * std::min(view.width() / width, view.height() / height);
    return {.center = bounds.center(), .scale = std::clamp(scale, smallest, largest)};
}

QTransform BoardLens::toView(QSizeF view) const {
    QTransform way;
    way.translate(view.width() / 2, view.height() / 2);
    way.rotate(90 * turns);
    // The board's y points upwards. From below, left and right change places.
    way.scale(fromBelow ? -scale : scale, mirrored ? scale : -scale);
    way.translate(-center.x(), -center.y());
    return way;
}

BoardLens BoardLens::zoomed(double factor, QPointF at, QSizeF view) const {
    BoardLens next = *this;
    next.scale = std::clamp(scale * factor, smallest, largest);
    next.center += toBoard(at, view) - next.toBoard(at, view);
    return next;
}

BoardLens BoardLens::moved(QPointF by, QSizeF view) const {
    BoardLens next = *this;
    next.center += toBoard({0, 0}, view) - toBoard(by, view);
    return next;
}
