#include "reports/sale_documents.h"
#include "ui/pages.h"
#include "ui/shared/main_computer.h"
#include "ui/shared/papers.h"
#include "ui/shared/shop.h"

namespace ui {

Task<> printCombinedInvoice(Caller from, QString invoiceId) {
    const std::optional<CombinedInvoice> invoice = co_await combinedInvoiceWithRealNumber(from, invoiceId);
    if (invoice) co_await printPaper(from, [invoice] { return combinedInvoicePaper(store(), *invoice); });
}

Task<> shareCombinedInvoice(Caller from, QString invoiceId) {
    const std::optional<CombinedInvoice> invoice = co_await combinedInvoiceWithRealNumber(from, invoiceId);
    if (invoice) co_await sharePaper(from, [invoice] { return combinedInvoicePaper(store(), *invoice); });
}

}  // namespace ui
