#include <algorithm>

#include "exchange/oioubl.h"
#include "reports/report_service.h"
#include "ui/billing/billing.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/files.h"
#include "ui/shared/main_computer.h"

namespace ui {
namespace {

QString fileNameOf(const QString& kind, QString number) {
    const auto isPlain = [](QChar c) { return c == '_' || c == '-' || (c.unicode() < 128 && c.isLetterOrNumber()); };
    std::replace_if(number.begin(), number.end(), std::not_fn(isPlain), u'_');
    return kind + '_' + number + ".xml";
}

/// Tells what is still missing, or saves the document and shows where it is.
Task<> deliver(QWidget* from, QString fileName, QStringList problems, QString xml) {
    const Caller page(from);
    if (!problems.isEmpty()) co_return co_await inform(from, {::tr("E-invoice (OIOUBL)"), problems.join('\n')});
    QString path;
    try {
        path = co_await ReportService::saveBytes(xml.toUtf8(), fileName);
    } catch (...) {
        if (page) snack(page, documentError(std::current_exception()));
        co_return;
    }
    if (!page) co_return;
    snack(page, ::tr("Saved {name}. Send it through your NemHandel or e-invoicing service.", {{"name", fileName}}));
    co_await deliverFiles({path});
}

}  // namespace

bool offersEInvoice(const Job& job) {
    return offersECreditNotes(job) && !job.invoiceNumber.isEmpty() && !store().combinedInvoiceOf(job);
}
bool offersECreditNotes(const Job& job) { return takesOioubl(store().customer(job.customerId), store().settings()); }

Task<> exportInvoice(QWidget* from, QString jobId) {
    const Caller page(from);
    const std::optional<Job> job = co_await jobWithRealInvoice(from, jobId);
    if (!job || !page || !offersEInvoice(*job)) co_return;
    const AppSettings& settings = store().settings();
    const Customer* customer = store().customer(job->customerId);
    co_await deliver(page, fileNameOf("Invoice", job->invoiceNumber), oioublProblems(*job, customer, settings),
                     buildOioublInvoice(*job, customer, settings));
}

Task<> exportCreditNote(QWidget* from, QString jobId, QString creditNoteId) {
    const Caller page(from);
    const std::optional<CreditNote> note = co_await creditNoteWithRealNumber(from, jobId, {}, creditNoteId);
    const Job* job = store().job(jobId);
    if (!note || !job || !page) co_return;
    const AppSettings& settings = store().settings();
    const Customer* customer = store().customer(job->customerId);
    co_await deliver(page, fileNameOf("Credit_note", note->number), oioublProblems(*note, customer, settings),
                     buildOioublCreditNote(*note, customer, settings));
}

}  // namespace ui
