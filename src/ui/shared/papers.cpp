#include "ui/shared/papers.h"

#include "reports/report_service.h"
#include "ui/shared/common.h"
#include "ui/shared/shop.h"

namespace ui {

Task<bool> printPaper(Caller from, std::function<FinishedDocument()> make) {
    try {
        co_return co_await ReportService::preview(store(), make());
    } catch (...) {
        snack(from, documentError(std::current_exception()));
    }
    co_return false;
}

Task<> sharePaper(Caller from, std::function<FinishedDocument()> make) {
    try {
        co_await shareDocument(from, make());
    } catch (...) {
        snack(from, documentError(std::current_exception()));
    }
}

Task<> shareDocument(Caller from, FinishedDocument document) {
    const bool isAttached = co_await ReportService::share(store(), document);
    if (!isAttached) co_await inform(from, {.title = tr("Attach the document"), .message = attachByHand(document)});
}

QString attachByHand(const FinishedDocument& document) {
    return tr("Drag the file {name} from the folder into your message.", {{"name", document.fileName}});
}

}  // namespace ui
