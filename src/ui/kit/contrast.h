#pragma once
#include <QColor>

namespace ui {

/// Makes texts, icons and lines stand out more.
void setHighContrast(bool on);
/// The colour in which a text, an icon or a line of this colour is drawn.
QColor contrasted(QColor color);

}  // namespace ui
