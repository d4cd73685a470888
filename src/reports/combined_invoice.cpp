#include <algorithm>

#include "models/format.h"
#include "models/money.h"
#include "reports/document_blocks.h"
#include "reports/job_documents.h"
#include "reports/papers.h"
#include "reports/payment_blocks.h"
#include "reports/sale_documents.h"
#include "store/app_store.h"
#include "util/files.h"
#include "util/joined.h"
#include "util/numbers.h"

using namespace page;
using namespace blocks;

namespace {

/// A job as it stands on the invoice.
struct BilledJob {
    const Job* job;
    QList<LineItem> lines;
    double taxRate;
    bool inclusive;
    QList<Payment> payments;

    double sum() const { return lineSumOf(lines); }
    Totals totals() const { return Totals::of(inclusive, sum(), taxRate); }
};

/// A credited job has left the invoice, and its own lines may have changed since: what it was
/// billed for then stands on its credit notes.
BilledJob asCredited(const Job& job, const QString& invoiceNumber, const AppSettings& settings) {
    BilledJob billed{&job, {}, settings.taxRate, settings.pricesIncludeTax, {}};
    std::optional<DateTime> credited;
    for (const CreditNote& note : job.creditNotes) {
        if (note.originalNumber != invoiceNumber) continue;
        credited = note.date;
        billed.taxRate = note.taxRate;
        billed.inclusive = note.pricesIncludeTax;
        for (const CreditLine& line : note.lines)
            billed.lines << LineItem{.description = line.description, .qty = line.qty, .unitPrice = line.unitPrice};
    }
    for (const Payment& payment : job.payments)
        if (credited && payment.at <= *credited) billed.payments << payment;
    return billed;
}

QList<BilledJob> billedJobs(const AppStore& store, const CombinedInvoice& invoice) {
    const AppSettings& settings = store.settings();
    const QList<const Job*> live = store.liveJobsOfInvoice(invoice);
    QList<BilledJob> jobs;
    for (const Job* job : store.jobsOfInvoice(invoice))
        jobs << (live.contains(job) ? BilledJob{job, job->lineItems, job->taxRate.value_or(settings.taxRate),
                                                job->pricesIncludeTax.value_or(settings.pricesIncludeTax), job->payments}
                                    : asCredited(*job, invoice.number, settings));
    return jobs;
}

QString headingOf(const Job& job, const Device* device) {
    return joined({job.number, device ? device->title() : QString(), device ? serialText(device->serial) : QString()});
}

Block jobSection(const BilledJob& billed, const Device* device) {
    const QString title = billed.job->repairTitle;
    const TextValues tax{{"tax", fmtTax(billed.taxRate)}};
    const Block total = sumRow(billed.inclusive ? tr("Job total incl. {tax}", tax) : tr("Job total excl. {tax}", tax),
                               fmtMoney(billed.sum()), {.size = 8.5});
    return section(headingOf(*billed.job, device),
                   Column{
                       when(!title.trimmed().isEmpty(), Column{Text(title, {.bold = true}), Space(4)}.leadingNext()),
                       lineTable(billed.lines),
                       sums({total}),
                   });
}

struct RateTax {
    double rate, tax;
};

/// One sum for each tax rate, in the order of the jobs. Each job's tax counts in whole cents, as it does in the books
/// and on its credit notes.
QList<RateTax> taxByRate(const QList<BilledJob>& jobs, int decimals) {
    QList<RateTax> taxes;
    for (const BilledJob& billed : jobs) {
        const Totals own = billed.totals().rounded(decimals);
        auto tax = std::ranges::find(taxes, round2(own.rate), [](const RateTax& tax) { return round2(tax.rate); });
        if (tax == taxes.end()) tax = taxes.insert(taxes.end(), {own.rate, 0});
        tax->tax += own.tax;
    }
    return taxes;
}

Block invoiceTotals(const QList<BilledJob>& jobs, const AppSettings& settings) {
    double total = 0, tax = 0;
    for (const BilledJob& billed : jobs) total += billed.totals().gross;
    total = roundTo(total, settings.currencyDecimals);
    Blocks taxes;
    for (const RateTax& one : taxByRate(jobs, settings.currencyDecimals)) {
        tax += one.tax;
        taxes << sumRow(fmtTax(one.rate), fmtMoney(one.tax));
    }
    return Column{Space(10), sums({sumRow(tr("Net"), fmtMoney(total - tax)), taxes, Rule(),
                                   sumRow(tr("Total"), fmtMoney(total), {.size = 11, .bold = true})},
                                  250)};
}

QList<CreditNote> creditNotesOf(const QList<BilledJob>& jobs) {
    QList<CreditNote> notes;
    for (const BilledJob& billed : jobs) notes << billed.job->creditNotes;
    std::ranges::stable_sort(notes, {}, &CreditNote::date);
    return notes;
}

QList<Payment> paymentsOf(const QList<BilledJob>& jobs) {
    QList<Payment> payments;
    for (const BilledJob& billed : jobs) payments << billed.payments;
    std::ranges::stable_sort(payments, {}, &Payment::at);
    return payments;
}

Document build(const AppStore& store, const DocumentShop& shop, const CombinedInvoice& invoice, const Customer* customer) {
    const AppSettings& settings = shop.settings;
    const QList<BilledJob> jobs = billedJobs(store, invoice);
    const QString reference = tr("Invoice {number}", {{"number", invoice.number}});
    const double balance = store.invoiceBalance(invoice);
    // An invoice whose jobs were all credited has not been paid.
    const bool paid = !isOwed(balance) && !store.liveJobsOfInvoice(invoice).isEmpty();

    const Block details = box(tr("Invoice details"), {
                                                         kv(tr("Invoice no."), invoice.number),
                                                         kv(tr("Invoice date"), fmtDate(invoice.date)),
                                                         kv(tr("Due date"), fmtDate(invoice.dueDate())),
                                                         kv(tr("Jobs"), QString::number(jobs.size())),
                                                     });
    Blocks sections;
    for (const BilledJob& billed : jobs) sections << jobSection(billed, store.device(billed.job->deviceId));

    const Block body = Column{
        columns({customerBox(customer, settings, tr("Bill to")), details}, 10).even(),
        sections,
        invoiceTotals(jobs, settings),
        paymentsReceived(paymentsOf(jobs), settings),
        credited(creditNotesOf(jobs), invoice.number, settings),
        amountBox(paid, balance, invoice.dueDate()),
        when(!paid, howToPay(settings, invoice.number, balance)),
        warrantyAndTerms(settings),
        PdfKit::reviewInvite(settings),
    };
    return PdfKit::a4Document(shop, reference, invoice.number, tr("Invoice"), body);
}

}  // namespace

FinishedDocument combinedInvoicePaper(const AppStore& store, const CombinedInvoice& invoice) {
    const DocumentShop shop = DocumentShop::of(store);
    const Customer* customer = store.customer(invoice.customerId);
    return {.pages = inDocumentLanguage(shop.settings, customer, [&] { return build(store, shop, invoice, customer); }),
            .fileName = safeFileName("Invoice_" + invoice.number + ".pdf"),
            .paper = printA4()};
}
