#pragma once
#include <QObject>

namespace ui {

/// `listener` filters the program's events from now on. The timestamp of a key or a click tells it when that was pressed, on
/// every system, however busy the program was.
void hearInput(QObject* listener);

}  // namespace ui
