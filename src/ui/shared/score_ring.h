#pragma once
#include "ui/kit/kit.h"

/// How screens show the health of a device.
namespace ui {

QColor scoreColor(std::optional<int> score);

/// A health score from 0 to 100, or "–".
View scoreRing(std::optional<int> score, int size = 60);
/// What a battery still holds, in percent, with a caption below it.
View percentRing(std::optional<int> percent, QColor ink, const QString& caption);

}  // namespace ui
