#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// Follows a message that a dialog sent, until it closes the dialog or tells what went wrong. `noted` records what went out,
/// also when the dialog was closed meanwhile: it must not need it. `isSending` is the dialog's own.
Task<> followMessage(Caller dialog, bool* isSending, Task<> sending, std::function<void()> noted, QString success);

}  // namespace ui
