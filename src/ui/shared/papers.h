#pragma once
#include "reports/finished_document.h"
#include "ui/kit/kit.h"

namespace ui {

/// Makes a document and lets the user print it, or share it. If that fails, they are told.
Task<> printPaper(QWidget* from, std::function<FinishedDocument()> make);
Task<> sharePaper(QWidget* from, std::function<FinishedDocument()> make);

}  // namespace ui
