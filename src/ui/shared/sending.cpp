#include "ui/shared/sending.h"

#include "ui/shared/common.h"

namespace ui {

Task<> followMessage(Caller dialog, bool* isSending, Task<> sending, std::function<void()> noted, QString success) {
    *isSending = true;
    dialog.page()->rebuild();
    QString report = success;
    try {
        co_await sending;
        noted();
        if (dialog) dialog.page()->close();
    } catch (...) {
        report = friendlyError(std::current_exception());
    }
    if (dialog) {
        *isSending = false;
        dialog.page()->rebuild();
    }
    snack(dialog, report);
}

}  // namespace ui
