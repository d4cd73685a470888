#include "ui/shared/record_form.h"

namespace ui {

Task<bool> mayDiscard(QWidget* from, bool typed) {
    if (!typed) co_return true;
    co_return co_await confirm(from, {.title = ::tr("Discard what you typed?"),
                                      .message = ::tr("Nothing has been saved yet."),
                                      .confirmLabel = ::tr("Discard"),
                                      .destructive = true});
}

View dialogs::two(View first, View second, int secondShare) {
    constexpr int eachAtLeast = 260;
    return ResponsiveGrid{{std::move(first), std::move(second).expand(secondShare)}, eachAtLeast};
}

}  // namespace ui
