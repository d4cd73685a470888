#include <algorithm>

#include "l10n/sentence.h"
#include "models/format.h"
#include "models/money.h"
#include "reports/document_blocks.h"
#include "reports/job_documents.h"
#include "reports/papers.h"
#include "reports/payment_blocks.h"
#include "reports/sale_documents.h"
#include "store/app_store.h"
#include "util/joined.h"
#include "util/numbers.h"

using namespace page;
using namespace blocks;

namespace {

/// A job as it stands on the invoice. What belongs to earlier invoices for it is told apart.
struct BilledJob {
    const Job* job;
    QList<LineItem> lines;
    Totals totals;  ///< in whole cents, as the books have them
    QList<Payment> payments = {};
    QList<CreditNote> credits = {}, earlierCredits = {};
};

BilledJob asBilled(const Job& job, const AppSettings& settings) {
    BilledJob billed{&job, job.lineItems, job.totals(settings).rounded(settings.currencyDecimals), job.payments};
    for (const CreditNote& note : job.creditNotes)
        (note.originalNumber == job.invoiceNumber ? billed.credits : billed.earlierCredits) << note;
    return billed;
}

/// A credited job has left the invoice, and its own lines may have changed since.
BilledJob asCredited(const Job& job, const QString& invoiceNumber, const AppSettings& settings) {
    const auto invoice = std::ranges::find(job.creditedInvoices, invoiceNumber, &CreditedInvoice::number);
    if (invoice == job.creditedInvoices.end()) return {&job, {}, {.rate = settings.taxRate}};
    BilledJob billed = asBilled(job.asBilledOn(*invoice, settings), settings);
    billed.job = &job;
    return billed;
}

QList<BilledJob> billedJobs(const AppStore& store, const CombinedInvoice& invoice) {
    const QList<const Job*> live = store.liveJobsOfInvoice(invoice);
    QList<BilledJob> jobs;
    for (const Job* job : store.jobsOfInvoice(invoice))
        jobs << (live.contains(job) ? asBilled(*job, store.settings()) : asCredited(*job, invoice.number, store.settings()));
    return jobs;
}

QString headingOf(const Job& job, const Device* device) {
    return joined({job.number, device ? device->title() : QString(), device ? serialText(device->serial) : QString()});
}

/// The warranty of all jobs; none where they differ, and each tells its own.
std::optional<int> commonWarranty(const QList<BilledJob>& jobs) {
    const int days = jobs.isEmpty() ? 0 : jobs.first().job->warrantyGiven();
    const auto isSame = [=](const BilledJob& billed) { return billed.job->warrantyGiven() == days; };
    return std::ranges::all_of(jobs, isSame) ? std::optional(days) : std::nullopt;
}

QString named(const QString& name, const QString& value) { return value.trimmed().isEmpty() ? QString() : labelled(name, value); }

/// What belongs to this job alone.
Block factsOf(const Job& job, DateTime invoiceDate, bool tellsWarranty) {
    const QString warranty = tellsWarranty && job.warrantyGiven() > 0 ? warrantyText(job.warrantyGiven()) : QString();
    const QString facts =
        joined({named(tr("Your reference"), job.customerRef), named(tr("Work done"), workDone(job, invoiceDate)), warranty});
    return when(!facts.isEmpty(), Column{Text(facts, {.size = 8, .color = color::muted}), Space(4)}.leadingNext());
}

Block jobSection(const BilledJob& billed, const Device* device, const Block& facts, int decimals) {
    const QString title = billed.job->isRefused() ? QString() : billed.job->repairTitle;
    const Totals& totals = billed.totals;
    const TextValues tax{{"tax", fmtTax(totals.rate)}};
    const QString label = totals.rate <= 0   ? tr("Job total")
                          : totals.inclusive ? tr("Job total incl. {tax}", tax)
                                             : tr("Job total excl. {tax}", tax);
    const Block total = sumRow(label, fmtMoney(totals.inclusive ? totals.gross : totals.net), {.size = 8.5});
    return section(headingOf(*billed.job, device),
                   Column{
                       when(!title.trimmed().isEmpty(), Column{Text(title, {.bold = true}), Space(4)}.leadingNext()),
                       facts,
                       lineTable(billed.lines),
                       sums({lineRounding(lineRoundingOf(billed.lines, totals, decimals)), total}),
                   });
}

struct RateTax {
    double rate, tax;
};

/// One sum for each tax rate, in the order of the jobs.
QList<RateTax> taxByRate(const QList<BilledJob>& jobs) {
    QList<RateTax> taxes;
    for (const BilledJob& billed : jobs) {
        const Totals& own = billed.totals;
        auto tax = std::ranges::find(taxes, round2(own.rate), [](const RateTax& tax) { return round2(tax.rate); });
        if (tax == taxes.end()) tax = taxes.insert(taxes.end(), {own.rate, 0});
        tax->tax += own.tax;
    }
    return taxes;
}

Block invoiceTotals(const QList<BilledJob>& jobs) {
    double net = 0, total = 0;
    for (const BilledJob& billed : jobs) {
        net += billed.totals.net;
        total += billed.totals.gross;
    }
    Blocks taxes;
    for (const RateTax& one : taxByRate(jobs)) taxes << sumRow(fmtTax(one.rate), fmtMoney(one.tax));
    return Column{Space(10), sums({sumRow(tr("Net"), fmtMoney(net)), taxes, Rule(),
                                   sumRow(tr("Total"), fmtMoney(total), {.size = 11, .bold = true})},
                                  250)};
}

/// The records of all jobs in the order of their dates.
template <class Record>
QList<Record> gathered(const QList<BilledJob>& jobs, QList<Record> BilledJob::*list, DateTime Record::*date) {
    QList<Record> records;
    for (const BilledJob& billed : jobs) records << billed.*list;
    std::ranges::stable_sort(records, {}, date);
    return records;
}

/// One payment for the whole invoice was shared out among its jobs, with a note that names the invoice.
QList<Payment> asPaid(const QList<Payment>& shares, const QString& invoice) {
    QList<Payment> payments;
    for (const Payment& share : shares) {
        const bool goesOn = !payments.isEmpty() && payments.last().at == share.at && payments.last().method == share.method;
        if (!goesOn) {
            payments << share;
            if (share.note == invoice) payments.last().note.clear();
            continue;
        }
        payments.last().amount += share.amount;
        payments.last().rounding += share.rounding;
    }
    return payments;
}

Document build(const AppStore& store, const DocumentShop& shop, const CombinedInvoice& invoice, const Customer* customer,
               bool asksForReview) {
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
    const std::optional<int> warranty = commonWarranty(jobs);
    Blocks sections;
    for (const BilledJob& billed : jobs)
        sections << jobSection(billed, store.device(billed.job->deviceId), factsOf(*billed.job, invoice.date, !warranty),
                               settings.currencyDecimals);

    const Block body = Column{
        columns({customerBox(customer, settings, tr("Bill to")), details}, 10).even(),
        sections,
        invoiceTotals(jobs),
        paymentsReceived(asPaid(gathered(jobs, &BilledJob::payments, &Payment::at), reference),
                         gathered(jobs, &BilledJob::earlierCredits, &CreditNote::date), settings),
        credited(gathered(jobs, &BilledJob::credits, &CreditNote::date), settings),
        amountBox(paid, balance, invoice.dueDate()),
        when(!paid, howToPay(settings, invoice.number, balance)),
        invoiceEnd(settings, warranty, {}, asksForReview),
    };
    return PdfKit::a4Document(shop, reference, invoice.number, tr("Invoice"), body);
}

}  // namespace

FinishedDocument combinedInvoicePaper(const AppStore& store, const CombinedInvoice& invoice) {
    const DocumentShop shop = DocumentShop::of(store);
    const Customer* customer = store.customer(invoice.customerId);
    return {.pages = inDocumentLanguage(
                shop.settings, customer,
                [&] { return askingForReview([&](bool asks) { return build(store, shop, invoice, customer, asks); }); }),
            .fileName = documentFileName(tr("Invoice"), invoice.number),
            .paper = printA4()};
}
