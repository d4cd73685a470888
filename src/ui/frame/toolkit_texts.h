#pragma once
#include <memory>

namespace ui {

/// Qt's own texts, such as those of its file and print dialogs and of the menu in a text field,
/// follow the program's language until the result is let go of.
[[nodiscard]] std::shared_ptr<void> translateToolkit();

}  // namespace ui
