#include "reports/report_service.h"
#include "reports/sale_documents.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/main_computer.h"
#include "ui/shared/papers.h"

namespace ui {

Task<> previewCombinedInvoice(QWidget* from, QString invoiceId, bool share) {
    const Caller page(from);
    const std::optional<CombinedInvoice> invoice = co_await combinedInvoiceWithRealNumber(from, invoiceId);
    if (!invoice) co_return;
    try {
        const FinishedDocument paper = combinedInvoicePaper(store(), *invoice);
        if (share)
            co_await shareDocument(page, paper);
        else
            co_await ReportService::preview(store(), paper);
    } catch (...) {
        if (page) snack(page, documentError(std::current_exception()));
    }
}

}  // namespace ui
