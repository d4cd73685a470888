#pragma once
#include <QWidget>

namespace ui {

/// Gives a window the place that saveGeometry() noted, or the usual one, as far as today's screens have room for it.
void placeWindow(QWidget& window, const QByteArray& place, const QRect& usual);

}  // namespace ui
