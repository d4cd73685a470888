#include "ui/shared/sending.h"

#include "ui/shared/common.h"

namespace ui {

Flow followMessage(Screen* dialog, bool* isSending, Task<> sending, std::function<void()> noted, QString success) {
    const Alive here(dialog);
    const QPointer<QWidget> above = dialog->window();
    *isSending = true;
    dialog->rebuild();
    QString report = success;
    try {
        co_await sending;
        noted();
        if (here) dialog->close();
    } catch (...) {
        report = friendlyError(std::current_exception());
    }
    if (here) {
        *isSending = false;
        dialog->rebuild();
    }
    snack(above, report);
}

}  // namespace ui
