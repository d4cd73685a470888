#pragma once
#include <QColor>

#include "bench/reading_rules.h"

// How screens show what was measured on boards.
namespace ui {

QString readingLabel(ReadingState state);
QColor readingColor(ReadingState state);
QString withUnit(ReadingKind kind, double value);  ///< "512 mV"

}  // namespace ui
