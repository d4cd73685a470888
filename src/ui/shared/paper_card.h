#pragma once
#include "ui/shared/tinted.h"

namespace ui {

/// White as a printed document, which what stands on it belongs to.
inline Tinted paperCard(View child, QMargins padding = {20, 18, 20, 18}) {
    return {std::move(child).pad(padding.left(), padding.top(), padding.right(), padding.bottom()), color::text, 12};
}

namespace color {
inline constexpr QColor onPaper = argb(0xFF16181A);
inline constexpr QColor dimOnPaper = argb(0xFF5A5F66);
}  // namespace color

}  // namespace ui
