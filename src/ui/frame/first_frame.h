#pragma once
#include <QWidget>

namespace ui {

/// Shows a window with its first frame already painted. Windows would show it empty for a moment.
void showPainted(QWidget& window);

}  // namespace ui
