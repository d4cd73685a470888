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
Task<> deliver(Caller from, QString fileName, QStringList problems, QString xml) {
    if (!problems.isEmpty()) co_return co_await inform(from, {::tr("E-invoice (OIOUBL)"), problems.join('\n')});
    QString path;
    try {
        path = co_await ReportService::saveBytes(xml.toUtf8(), fileName);
    } catch (...) {
        snack(from, documentError(std::current_exception()));
        co_return;
    }
    snack(from, ::tr("Saved {name}. Send it through your NemHandel or e-invoicing service.", {{"name", fileName}}));
    co_await deliverFiles({path});
}

}  // namespace

bool offersEInvoice(const Job& job) {
    return offersECreditNotes(job) && !job.invoiceNumber.isEmpty() && !store().combinedInvoiceOf(job);
}
bool offersECreditNotes(const Job& job) { return takesOioubl(store().customer(job.customerId), store().settings()); }

Task<> exportInvoice(Caller from, QString jobId) {
    const std::optional<Job> job = co_await jobWithRealInvoice(from, jobId);
    if (!job || !offersEInvoice(*job)) co_return;
    const AppSettings& settings = store().settings();
    const Customer* customer = store().customer(job->customerId);
    co_await deliver(from, fileNameOf("Invoice", job->invoiceNumber), oioublProblems(*job, customer, settings),
                     buildOioublInvoice(*job, customer, settings));
}

Task<> exportCreditNote(Caller from, QString jobId, QString creditNoteId) {
    const std::optional<CreditNote> note = co_await creditNoteWithRealNumber(from, jobId, {}, creditNoteId);
    const Job* job = store().job(jobId);
    if (!note || !job) co_return;
    const AppSettings& settings = store().settings();
    const Customer* customer = store().customer(job->customerId);
    co_await deliver(from, fileNameOf("Credit_note", note->number), oioublProblems(*note, customer, settings),
                     buildOioublCreditNote(*note, customer, settings));
}

}  // namespace ui
