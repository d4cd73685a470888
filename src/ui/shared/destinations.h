#pragma once
#include "ui/pages.h"

namespace ui {

QString labelOf(Destination destination);
QString iconOf(Destination destination);
/// Whether the person who works here may see it.
bool destinationVisible(Destination destination);
/// What the shell shows: where the user went, or Today when they may not see that.
Destination currentDestination();

}  // namespace ui
