#include "models/checklists.h"
#include "models/job.h"
#include "models/record_codec.h"

template <>
struct Codec<Job> {
    static Job blank() { return {.id = {}, .createdAt = {}}; }
    static constexpr auto fields = std::tuple(
        field("id", &Job::id, OwnId), field("number", &Job::number), field("formerNumber", &Job::formerNumber, OmitDefault),
        field("customerId", &Job::customerId), field("deviceId", &Job::deviceId), field("technician", &Job::technician),
        field("status", &Job::status), field("problem", &Job::problem, KeepsBoth | Mentions),
        field("findings", &Job::findings, KeepsBoth | Mentions), field("repairTitle", &Job::repairTitle, Mentions),
        field("approved", &Job::approved), field("approvedTotal", &Job::approvedTotal, OmitDefault),
        field("stockReturned", &Job::stockReturned, OmitDefault | AsStatus), field("readyAt", &Job::readyAt, OmitDefault),
        field("customerRef", &Job::customerRef, OmitDefault | Mentions), field("byPost", &Job::byPost, OmitDefault),
        field("inboundTracking", &Job::inboundTracking, OmitDefault),
        field("returnAddress", &Job::returnAddress, OmitDefault | Personal),
        field("returnTracking", &Job::returnTracking, OmitDefault), field("shippedAt", &Job::shippedAt, OmitDefault),
        field("warrantyDays", &Job::warrantyDays), field("taxRate", &Job::taxRate),
        field("pricesIncludeTax", &Job::pricesIncludeTax), field("accessories", &Job::accessories, KeepsBoth | Mentions),
        field("condition", &Job::condition, KeepsBoth | Mentions), field("photos", &Job::photos, Media | Personal),
        field("readings", &Job::readings, OmitDefault), field("boardNotes", &Job::boardNotes, OmitDefault),
        field("intakeSignature", &Job::intakeSignature, NullEmpty | Media | Personal),
        field("intakeSignedAt", &Job::intakeSignedAt),
        field("collectionSignature", &Job::collectionSignature, NullEmpty | Media | Personal),
        field("collectionSignedAt", &Job::collectionSignedAt), field("quoteSentAt", &Job::quoteSentAt),
        field("quoteDays", &Job::quoteDays, OmitDefault), field("invoiceNumber", &Job::invoiceNumber, NullEmpty),
        field("invoiceDate", &Job::invoiceDate), field("dueDays", &Job::dueDays),
        field("remindedAt", &Job::remindedAt, OmitDefault), field("payments", &Job::payments, Mentions),
        field("formDays", &Job::formDays), field("formReplacement", &Job::formReplacement),
        field("formReplacementCost", &Job::formReplacementCost), field("formAncillary", &Job::formAncillary),
        field("formValidityDays", &Job::formValidityDays), field("formIssuedAt", &Job::formIssuedAt),
        field("formPriceMethod", &Job::formPriceMethod), field("formMaxPrice", &Job::formMaxPrice),
        field("formAdditional", &Job::formAdditional, OmitDefault | Mentions), field("unlockKind", &Job::unlockKind),
        field("unlockCode", &Job::unlockCode, Secret | Personal), field("unlockPattern", &Job::unlockPattern, Secret | Personal),
        field("intakeTerms", &Job::intakeTerms), field("warrantyOfJobId", &Job::warrantyOfJobId, NullEmpty),
        field("combinedInvoiceId", &Job::combinedInvoiceId, NullEmpty), field("promisedAt", &Job::promisedAt),
        field("pickupAt", &Job::pickupAt, OmitDefault), field("createdAt", &Job::createdAt), field("updatedAt", &Job::updatedAt),
        field("completedAt", &Job::completedAt), field("cancelledAt", &Job::cancelledAt, OmitDefault | AsStatus),
        field("scannedAt", &Job::scannedAt), field("scanProfile", &Job::scanProfile), field("checks", &Job::checks),
        field("checklist", &Job::checklist, OmitDefault), field("steps", &Job::steps), field("lineItems", &Job::lineItems),
        field("declinedLines", &Job::declinedLines), field("creditNotes", &Job::creditNotes, OmitDefault),
        field("creditedInvoices", &Job::creditedInvoices, OmitDefault), field("notes", &Job::notes, Mentions));

    static void finish(Job& job, const boost::json::object&) {
        // Earlier versions had a stage of its own for testing.
        if (job.status == JobStatus::testing) job.status = JobStatus::repairing;
        // They also had no moment of cancelling.
        if (job.status == JobStatus::cancelled && !job.cancelledAt) job.cancelledAt = job.updatedAt;
        // They kept the code of a device that was handed over.
        if (!isOpen(job.status)) job.unlockCode = job.unlockPattern = QString();
        if (job.checklist) job.checks = onChecklist(std::move(job.checks), *std::exchange(job.checklist, {}));
        job.formValidityDays = std::max(job.formValidityDays, Job::ShortestFormValidity);
    }
};
TL_CODEC(Job)
