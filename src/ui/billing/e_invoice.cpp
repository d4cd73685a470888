#include <algorithm>

#include "exchange/oioubl.h"
#include "reports/job_documents.h"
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

/// What the paper says. Only what was blank on it, such as a registration number, may have come since.
JobRecords asOnPaper(const Job& job, const QString& invoice, DateTime at) {
    const JobRecords today = JobRecords::of(store(), job);
    JobRecords then = today.asBilled(invoice, at);
    then.shop.settings.fillFields(FieldRule::OnPapers, today.shop.settings);
    if (then.customer) then.customer->fillFields(FieldRule::OnPapers, *today.customer);
    return then;
}

/// In the language of that paper.
template <class Build>
QString written(const JobRecords& records, const Build& build) {
    return inDocumentLanguage(records.shop.settings, records.customerOrNull(), build);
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
    const JobRecords billed = asOnPaper(*job, job->invoiceNumber, job->invoiceDate.value_or(DateTime::now()));
    const AppSettings& settings = billed.shop.settings;
    const Customer* customer = billed.customerOrNull();
    co_await deliver(from, fileNameOf("Invoice", job->invoiceNumber), oioublProblems(billed.job, customer, settings),
                     written(billed, [&] { return buildOioublInvoice(billed.job, customer, settings); }));
}

Task<> exportCreditNote(Caller from, QString jobId, QString creditNoteId) {
    const std::optional<CreditNote> note = co_await creditNoteWithRealNumber(from, jobId, {}, creditNoteId);
    const Job* job = store().job(jobId);
    if (!note || !job) co_return;
    const JobRecords credited = asOnPaper(*job, note->originalNumber, note->date);
    const AppSettings& settings = credited.shop.settings;
    const Customer* customer = credited.customerOrNull();
    co_await deliver(from, fileNameOf("Credit_note", note->number), oioublProblems(*note, customer, settings),
                     written(credited, [&] { return buildOioublCreditNote(*note, customer, settings); }));
}

}  // namespace ui
