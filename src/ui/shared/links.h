#pragma once
#include <QUrl>

#include "ui/kit/action.h"

namespace ui {

/// Opens a web page, or a mail, phone or SMS link, in the program that the system has for it.
/// Nothing else is ever opened. On failure the user is told, and the answer is false.
bool openLink(Caller from, const QUrl& url);

}  // namespace ui
