#include "ui/shared/sending.h"

#include "ui/shared/common.h"
#include "util/joined.h"

namespace ui {

View Sending::told() const {
    return when(!trouble.isEmpty(), [&] { return View(Text{trouble, type::small, color::error}).key("trouble"); });
}

Task<> followMessage(Caller dialog, Sending* state, Task<> sending, std::function<void()> noted, QString success) {
    *state = {.isOn = true};
    dialog.page()->rebuild();
    QString sent, trouble;
    try {
        co_await sending;
        sent = success;
        noted();
        if (dialog) dialog.page()->close();
    } catch (...) {
        trouble = joined({sent, friendlyError(std::current_exception())}, ". ");
    }
    if (dialog) {
        *state = {.trouble = trouble};
        dialog.page()->rebuild();
    }
    if (!dialog || trouble.isEmpty()) snack(dialog, trouble.isEmpty() ? success : trouble);
}

}  // namespace ui
