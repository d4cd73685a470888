#include "models/format.h"
#include "models/money.h"
#include "reports/document_blocks.h"
#include "reports/job_documents.h"
#include "reports/payment_blocks.h"

using namespace page;
using namespace blocks;

namespace {

/// What the invoice says of itself; a draft is dated as if it were issued now.
struct InvoiceFacts {
    bool draft;
    QString number;
    DateTime date, due;
};

InvoiceFacts factsOf(const Job& job, const AppSettings& settings) {
    const DateTime date = job.invoiceDate.value_or(DateTime::now());
    const bool draft = job.invoiceNumber.isEmpty();
    return {draft, draft ? tr("DRAFT") : job.invoiceNumber, date,
            job.dueDate().value_or(date.dayAfter(settings.paymentTermsDays))};
}

QString deviceLine(const Device* device) {
    if (!device) return {};
    return device->serial.isEmpty() ? device->title() : device->title() + " · " + serialText(device->serial);
}

Block details(const InvoiceFacts& facts, const JobRecords& records) {
    return box(tr("Invoice details"), {
                                          kv(tr("Invoice no."), facts.number),
                                          kv(tr("Invoice date"), fmtDate(facts.date)),
                                          kv(tr("Due date"), fmtDate(facts.due)),
                                          kv(tr("Work done"), workDone(records.job, facts.date)),
                                          kv(tr("Job no."), records.job.number),
                                          kv(tr("Your reference"), records.job.customerRef.trimmed()),
                                          kv(tr("Device"), deviceLine(records.deviceOrNull())),
                                      });
}

/// The signature at hand-over.
Block collected(const JobRecords& records) {
    const Job& job = records.job;
    if (job.collectionSignature.isEmpty()) return {};
    const QImage picture = media(records.shop, job.collectionSignature, {150, 46});
    return signature(tr("Collected by customer"), picture, job.collectionSignedAt);
}

/// The job's credit notes for this invoice, or those for the earlier ones.
QList<CreditNote> creditNotes(const Job& job, bool forThisInvoice) {
    QList<CreditNote> notes = job.creditNotes;
    notes.removeIf([&](const CreditNote& note) {
        return (!job.invoiceNumber.isEmpty() && note.originalNumber == job.invoiceNumber) != forThisInvoice;
    });
    return notes;
}

}  // namespace

static Document build(const JobRecords& records, bool asksForReview) {
    const Job& job = records.job;
    const AppSettings& settings = records.shop.settings;
    const InvoiceFacts facts = factsOf(job, settings);
    const QString reference = tr("Invoice {number}", {{"number", facts.number}});
    const double balance = job.balance(settings);
    const bool paid = job.payState(settings) == PayState::paid;
    const bool isWithdrawn = !isOwed(job.total(settings) - job.creditedOnCurrentInvoice(settings));

    const Block body = Column{
        columns({customerBox(records.customerOrNull(), settings, tr("Bill to")), details(facts, records)}, 10).even(),
        section(tr("Work carried out"), when(!job.repairTitle.trimmed().isEmpty() && !job.isRefused(),
                                             Text(job.repairTitle, {.size = 10, .bold = true}))),
        section(tr("Specification"), lines(job, settings)),
        paymentsReceived(job.payments, creditNotes(job, false), settings),
        credited(creditNotes(job, true), settings),
        when(!isWithdrawn || job.creditNotes.isEmpty(), amountBox(paid, balance, facts.due)),
        when(!paid && !facts.draft, howToPay(settings, facts.number, balance)),
        invoiceEnd(settings, job.warrantyGiven(), collected(records), asksForReview),
    };
    return PdfKit::a4Document(records.shop, reference, facts.number, facts.draft ? tr("Invoice (draft)") : tr("Invoice"), body);
}

Document buildInvoice(const JobRecords& records) {
    const bool isRepaired = !records.job.invoiceNumber.isEmpty() && !records.job.isRefused();
    return askingForReview([&](bool asks) { return build(records, asks && isRepaired); });
}
