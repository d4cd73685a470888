#include "reports/sale_documents.h"
#include "ui/counter/counter.h"
#include "ui/pages.h"
#include "ui/shared/main_computer.h"
#include "ui/shared/papers.h"

namespace ui {

Task<> printSaleReceipt(Caller from, QString saleId) {
    const std::optional<Sale> sale = co_await saleWithRealNumber(from, saleId);
    if (!sale) co_return;
    if (co_await printPaper(from, [sale] { return saleReceipt(store(), *sale); })) tickOff(sale->number);
}

Task<> shareSaleReceipt(Caller from, QString saleId) {
    const std::optional<Sale> sale = co_await saleWithRealNumber(from, saleId);
    if (sale) co_await sharePaper(from, [sale] { return saleReceipt(store(), *sale); });
}

Task<> printCreditNote(Caller from, Credited of, QString creditNoteId) {
    const std::optional<CreditNote> note = co_await creditNoteWithRealNumber(from, of.jobId, of.saleId, creditNoteId);
    if (!note) co_return;
    co_await printPaper(
        from, [of, note] { return creditNotePaper(store(), *note, store().job(of.jobId), store().sales().find(of.saleId)); });
}

}  // namespace ui
