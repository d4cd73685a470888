#include "reports/sale_documents.h"
#include "ui/counter/counter.h"
#include "ui/pages.h"
#include "ui/shared/main_computer.h"
#include "ui/shared/papers.h"

namespace ui {

Task<> printSaleReceipt(QWidget* from, QString saleId) {
    const Caller page(from);
    const std::optional<Sale> sale = co_await saleWithRealNumber(from, saleId);
    if (!sale || !page) co_return;
    if (co_await printPaper(page, [sale] { return saleReceipt(store(), *sale); })) tickOff(sale->number);
}

Task<> shareSaleReceipt(QWidget* from, QString saleId) {
    const Caller page(from);
    const std::optional<Sale> sale = co_await saleWithRealNumber(from, saleId);
    if (sale && page) co_await sharePaper(page, [sale] { return saleReceipt(store(), *sale); });
}

Task<> printCreditNote(QWidget* from, Credited of, QString creditNoteId) {
    const Caller page(from);
    const std::optional<CreditNote> note = co_await creditNoteWithRealNumber(from, of.jobId, of.saleId, creditNoteId);
    if (!note || !page) co_return;
    co_await printPaper(page, [of, note] {
        return creditNotePaper(store(), *note, store().job(of.jobId), store().sales().find(of.saleId));
    });
}

}  // namespace ui
