#pragma once

namespace ui {

/// While the program asks its open pages whether it may end. What a page keeps for the next start
/// need not be asked about.
inline bool programEnds = false;

}  // namespace ui
