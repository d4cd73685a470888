#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// Asks which of these devices it is, where a number alone doesn't tell: the id, or an empty text for `another`. None: nobody
/// answered.
Task<std::optional<QString>> chooseDevice(Caller from, QString title, QStringList ids, QString another);

}  // namespace ui
