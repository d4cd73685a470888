#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// A message on its way out of a dialog. Why it did not go out, or perhaps did, stays there to be read: who doesn't know
/// sends it twice.
struct Sending {
    bool isOn = false;
    QString trouble;

    View told() const;  ///< the trouble, if any
};

/// Follows a message that a dialog sent, until it closes the dialog or tells what went wrong. `noted` records what went out,
/// also when the dialog was closed meanwhile: it must not need it. `state` is the dialog's own.
Task<> followMessage(Caller dialog, Sending* state, Task<> sending, std::function<void()> noted, QString success);

}  // namespace ui
