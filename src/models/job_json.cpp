#include "models/checklists.h"
#include "models/job.h"
#include "models/record_codec.h"

/// Most jobs of a type have the same answers, and a list takes more memory than all else of a job.
static QList<CheckResult> oneInMemory(QList<CheckResult> checks) {
    size_t hash = 0;
    for (const CheckResult& check : checks) hash = qHashMulti(hash, int(check.status), check.detail.size(), check.key.size());
    thread_local std::vector<QList<CheckResult>> last(1024);
    QList<CheckResult>& known = last[hash % last.size()];
    if (known == checks) return known;
    checks.squeeze();
    return known = std::move(checks);
}

template <>
struct Codec<Job> {
    static Job blank() { return {.id = {}, .createdAt = {}}; }
    static constexpr auto fields = std::tuple(
        field("id", &Job::id, OwnId), field("number", &Job::number), field("formerNumber", &Job::formerNumber, OmitDefault),
        field("customerId", &Job::customerId), field("deviceId", &Job::deviceId),
        field("technician", &Job::technician, OnReceipt | OnQuote | OnForm), field("status", &Job::status, Answer),
        field("problem", &Job::problem, KeepsBoth | Mentions | OnReceipt | OnQuote | OnForm),
        field("findings", &Job::findings, KeepsBoth | Mentions | OnQuote | OnForm),
        field("repairTitle", &Job::repairTitle, Mentions | OnQuote | OnForm | OnInvoice),
        field("approved", &Job::approved, Answer | OnInvoice), field("approvedTotal", &Job::approvedTotal, OmitDefault | Answer),
        field("stockReturned", &Job::stockReturned, OmitDefault | AsStatus | Answer),
        field("readyAt", &Job::readyAt, OmitDefault | Answer | OnInvoice),
        field("customerRef", &Job::customerRef, OmitDefault | Mentions | OnInvoice),
        field("byPost", &Job::byPost, OmitDefault | OnReceipt), field("inboundTracking", &Job::inboundTracking, OmitDefault),
        field("returnAddress", &Job::returnAddress, OmitDefault | Personal),
        field("returnTracking", &Job::returnTracking, OmitDefault), field("shippedAt", &Job::shippedAt, OmitDefault),
        field("warrantyDays", &Job::warrantyDays, OnForm | OnInvoice), field("taxRate", &Job::taxRate, Billed | OnQuote | OnForm),
        field("pricesIncludeTax", &Job::pricesIncludeTax, Billed | OnQuote | OnForm),
        field("accessories", &Job::accessories, KeepsBoth | Mentions | OnReceipt),
        field("condition", &Job::condition, KeepsBoth | Mentions | OnReceipt), field("photos", &Job::photos, Media | Personal),
        field("readings", &Job::readings, OmitDefault), field("boardNotes", &Job::boardNotes, OmitDefault),
        field("intakeSignature", &Job::intakeSignature, NullEmpty | Media | Personal),
        field("intakeSignedAt", &Job::intakeSignedAt), field("receiptPrintedAt", &Job::receiptPrintedAt, OmitDefault),
        field("collectionSignature", &Job::collectionSignature, NullEmpty | Media | Personal),
        field("collectionSignedAt", &Job::collectionSignedAt), field("quoteSentAt", &Job::quoteSentAt, Answer),
        field("quoteDays", &Job::quoteDays, OmitDefault | Answer),
        field("invoiceNumber", &Job::invoiceNumber, NullEmpty | Billed), field("invoiceDate", &Job::invoiceDate, Billed),
        field("dueDays", &Job::dueDays, Billed), field("correctedAt", &Job::correctedAt, OmitDefault),
        field("shopCorrectedAt", &Job::shopCorrectedAt, OmitDefault), field("remindedAt", &Job::remindedAt, OmitDefault),
        field("collectRemindedAt", &Job::collectRemindedAt, OmitDefault), field("untold", &Job::untold, OmitDefault),
        field("payments", &Job::payments, Mentions), field("formDays", &Job::formDays, OnForm),
        field("formReplacement", &Job::formReplacement, OnForm), field("formReplacementCost", &Job::formReplacementCost, OnForm),
        field("formAncillary", &Job::formAncillary, OnForm), field("formValidityDays", &Job::formValidityDays, OnForm),
        field("formIssuedAt", &Job::formIssuedAt, Answer), field("formPriceMethod", &Job::formPriceMethod, OnForm),
        field("formMaxPrice", &Job::formMaxPrice, OnForm),
        field("formAdditional", &Job::formAdditional, OmitDefault | Mentions | OnForm),
        field("unlockKind", &Job::unlockKind, OnReceipt), field("unlockCode", &Job::unlockCode, Secret | Personal),
        field("unlockPattern", &Job::unlockPattern, Secret | Personal), field("intakeTerms", &Job::intakeTerms, OnReceipt),
        field("warrantyOfJobId", &Job::warrantyOfJobId, NullEmpty),
        field("combinedInvoiceId", &Job::combinedInvoiceId, NullEmpty | Billed), field("promisedAt", &Job::promisedAt),
        field("pickupAt", &Job::pickupAt, OmitDefault), field("createdAt", &Job::createdAt), field("updatedAt", &Job::updatedAt),
        field("completedAt", &Job::completedAt), field("pricedAt", &Job::pricedAt, OmitDefault),
        field("cancelledAt", &Job::cancelledAt, OmitDefault | AsStatus | Answer), field("scannedAt", &Job::scannedAt),
        field("scanProfile", &Job::scanProfile), field("checks", &Job::checks), field("steps", &Job::steps, OnForm),
        field("lineItems", &Job::lineItems, Billed | OnQuote | OnForm),
        field("declinedLines", &Job::declinedLines, Answer | OnInvoice), field("creditNotes", &Job::creditNotes, OmitDefault),
        field("creditedInvoices", &Job::creditedInvoices, OmitDefault), field("notes", &Job::notes, Mentions),
        field("former", &Job::former, OmitDefault | Mentions));

    static void finish(Job& job, const boost::json::object& object) {
        // Earlier versions had a stage of its own for testing.
        if (job.status == JobStatus::testing) job.status = JobStatus::repairing;
        // They also had no moment of cancelling.
        if (job.status == JobStatus::cancelled && !job.cancelledAt) job.cancelledAt = job.updatedAt;
        // They had the shop's own phones collected, as if somebody had bought the repair.
        if (job.isOwnRepair()) job.completedAt = job.pricedAt = std::nullopt;
        // They kept the code of a device that was handed over.
        if (!isOpen(job.status)) job.unlockCode = job.unlockPattern = QString();
        // They left out what nobody had tested of this list.
        const auto list = std::ranges::find(standardLists(), models::text(object.if_contains("checklist")), &StandardList::name);
        if (list != standardLists().end()) job.checks = onChecklist(std::move(job.checks), list->checks);
        job.checks = oneInMemory(wholeChecks(job.checks));
        // Two PCs may have corrected and credited the invoice.
        if (!job.invoiceDate) job.correctedAt = job.shopCorrectedAt = std::nullopt;
        job.formValidityDays = std::max(job.formValidityDays, Job::ShortestFormValidity);
    }
};
TL_CODEC(Job)
TL_ON_PAPERS_CODEC(Job)

void Job::keepFormer(const Job& before) {
    struct Paper {
        DateTime at;
        unsigned shows;
        bool operator==(const Paper&) const = default;
    };
    const auto papersOf = [](const Job& job) {
        QList<Paper> papers;
        const auto add = [&](std::optional<DateTime> at, unsigned shows) {
            if (at) papers << Paper{*at, shows};
        };
        add(job.receiptMadeAt(), OnReceipt);
        add(job.quoteSentAt, OnQuote);
        add(job.formIssuedAt, OnForm);
        add(job.invoiceDate, OnInvoice);
        for (const CreditedInvoice& invoice : job.creditedInvoices) add(invoice.date, OnInvoice);
        return papers;
    };
    const QList<Paper> papers = papersOf(*this), papersBefore = papersOf(before);
    codec::keepFormer(*this, before, [&](unsigned rules, std::optional<DateTime> since) {
        return std::ranges::any_of(papers, [&](const Paper& paper) {
            return (paper.shows & rules) && (!since || paper.at >= *since) && papersBefore.contains(paper);
        });
    });
    former.removeIf([&](const FormerField& field) {
        return std::ranges::none_of(papers, [&](const Paper& paper) { return paper.at <= field.until; });
    });
}
