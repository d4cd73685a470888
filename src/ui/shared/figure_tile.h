#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// A sum of the shop with its name; the sum is set smaller before any of it is cut.
View figureTile(const QString& icon, const QString& label, const QString& value, QColor ink = color::accentSoft);

/// Several of them beside each other, in as many columns as the window allows.
View figureTiles(const QWidget* page, Views tiles);
/// In lines of about the same length: ten tiles stand in five and five rather than in eight and two.
View evenTiles(Views tiles, int least);
/// The same for whoever knows how many columns there can be at most.
int evenColumns(int tiles, int most);

}  // namespace ui
