#pragma once
#include <QImage>

/// What was written on a pad, without the empty margin around it; a mere initial keeps some, so as not to be blown up.
QImage handwritingOn(const QImage& pad);
