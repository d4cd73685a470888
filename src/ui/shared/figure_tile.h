#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// A sum of the shop with its name; the sum is set smaller before any of it is cut.
View figureTile(const QString& icon, const QString& label, const QString& value, QColor ink = color::accentSoft);

/// Several of them beside each other, in as many columns as the window allows.
View figureTiles(const QWidget* page, Views tiles);

}  // namespace ui
