#pragma once
#include "ui/kit/kit.h"

/// A job's label, printed without its card. The cards themselves: documentCard in ui/pages.h.
namespace ui {

Task<> printJobLabel(QWidget* from, QString jobId);

}  // namespace ui
