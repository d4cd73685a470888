#pragma once

namespace ui {

/// Whether the person who works here has yet to see what this version brings.
bool whatsNewDue();

}  // namespace ui
