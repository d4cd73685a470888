#pragma once
#include <QString>

#include "ui/shared/notifier.h"

namespace ui {

/// What somebody should do something about in the shop network, as a sentence; empty: nothing.
inline Notifier<QString>& networkNews() {
    static auto* news = new Notifier<QString>;  // outlives every widget that listens
    return *news;
}

}  // namespace ui
