#pragma once
#include <QPainter>

#include "ui/kit/action.h"

// Arrows and texts drawn on a picture.
namespace ui {

/// Its places are parts of the picture's width and height, so that it fits the picture at any size.
struct Markup {
    QPointF from;
    QPointF to = {};    ///< where an arrow points
    QString text = {};  ///< none: an arrow
};

void paintMarks(QPainter& painter, QSizeF size, const QList<Markup>& marks);
/// The picture with its marks as a PNG, at most 2560 pixels long.
QByteArray drawnOn(const QImage& picture, const QList<Markup>& marks);
/// Lets the user draw; none when they left without saving.
Task<std::optional<QList<Markup>>> showMarkup(Caller from, QImage picture);

}  // namespace ui
