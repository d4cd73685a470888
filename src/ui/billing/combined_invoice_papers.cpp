#include "reports/sale_documents.h"
#include "ui/pages.h"
#include "ui/shared/main_computer.h"
#include "ui/shared/papers.h"
#include "ui/shared/shop.h"

namespace ui {

Task<> printCombinedInvoice(QWidget* from, QString invoiceId) {
    const Caller page(from);
    const std::optional<CombinedInvoice> invoice = co_await combinedInvoiceWithRealNumber(from, invoiceId);
    if (invoice && page) co_await printPaper(page, [invoice] { return combinedInvoicePaper(store(), *invoice); });
}

Task<> shareCombinedInvoice(QWidget* from, QString invoiceId) {
    const Caller page(from);
    const std::optional<CombinedInvoice> invoice = co_await combinedInvoiceWithRealNumber(from, invoiceId);
    if (invoice && page) co_await sharePaper(page, [invoice] { return combinedInvoicePaper(store(), *invoice); });
}

}  // namespace ui
