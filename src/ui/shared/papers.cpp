#include "ui/shared/papers.h"

#include "reports/report_service.h"
#include "ui/shared/common.h"
#include "ui/shared/shop.h"

namespace ui {

Task<> printPaper(QWidget* from, std::function<FinishedDocument()> make) {
    const Caller page(from);
    try {
        co_await ReportService::preview(store(), make());
    } catch (...) {
        if (page) snack(page, documentError(std::current_exception()));
    }
}

Task<> sharePaper(QWidget* from, std::function<FinishedDocument()> make) {
    const Caller page(from);
    try {
        co_await ReportService::share(store(), make());
    } catch (...) {
        if (page) snack(page, documentError(std::current_exception()));
    }
}

}  // namespace ui
