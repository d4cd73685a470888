#include "ui/shared/record_form.h"

namespace ui {

QString aboveNothing(const QString& quantity) { return parseNum(quantity) > 0 ? QString() : ::tr("Enter more than 0"); }

View dialogs::two(View first, View second, int secondShare) {
    constexpr int eachAtLeast = 260;
    return ResponsiveGrid{{std::move(first), std::move(second).expand(secondShare)}, eachAtLeast};
}

}  // namespace ui
