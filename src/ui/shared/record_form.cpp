#include "ui/shared/record_form.h"

namespace ui {

View dialogs::two(View first, View second, int secondShare) {
    constexpr int eachAtLeast = 260;
    return ResponsiveGrid{{std::move(first), std::move(second).expand(secondShare)}, eachAtLeast};
}

}  // namespace ui
