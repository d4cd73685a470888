#pragma once
#include "ui/kit/paint.h"

/// How pages and dialogs come and go. Nothing here takes the mouse or the focus.
namespace ui {

/// A page grows in upon the glass background, so nothing below it is ever seen through it.
void playPage(QWidget& page);

/// What is left of a dialog while it fades out, with the shade that lay over the window.
void playDeparture(QWidget& plate, QColor shade);

}  // namespace ui
