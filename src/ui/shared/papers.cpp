#include "ui/shared/papers.h"

#include "reports/report_service.h"
#include "ui/shared/common.h"
#include "ui/shared/shop.h"

namespace ui {

Task<bool> printPaper(QWidget* from, std::function<FinishedDocument()> make) {
    const Caller page(from);
    try {
        co_await ReportService::preview(store(), make());
        co_return true;
    } catch (...) {
        if (page) snack(page, documentError(std::current_exception()));
    }
    co_return false;
}

Task<> sharePaper(QWidget* from, std::function<FinishedDocument()> make) {
    const Caller page(from);
    try {
        co_await shareDocument(from, make());
    } catch (...) {
        if (page) snack(page, documentError(std::current_exception()));
    }
}

Task<> shareDocument(QWidget* from, FinishedDocument document) {
    const Caller page(from);
    const bool isAttached = co_await ReportService::share(store(), document);
    if (!isAttached && page) co_await inform(page, {.title = tr("Attach the document"), .message = attachByHand(document)});
}

QString attachByHand(const FinishedDocument& document) {
    return tr("Drag the file {name} from the folder into your message.", {{"name", document.fileName}});
}

}  // namespace ui
