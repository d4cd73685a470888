#pragma once
#include "reports/finished_document.h"
#include "ui/kit/kit.h"

namespace ui {

/// Makes a document and lets the user print it, or share it. If that fails, they are told. False: nothing was printed.
Task<bool> printPaper(Caller from, std::function<FinishedDocument()> make);
Task<> sharePaper(Caller from, std::function<FinishedDocument()> make);

/// Gives a document to the mail program. Where none takes files, the user is told to attach it. Throws what failed.
Task<> shareDocument(Caller from, FinishedDocument document);
/// That text; the file itself is shown in the file manager.
QString attachByHand(const FinishedDocument& document);

}  // namespace ui
