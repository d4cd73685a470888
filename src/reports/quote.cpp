#include "models/format.h"
#include "reports/document_blocks.h"
#include "reports/job_documents.h"
#include "rules/handed_in.h"
#include "rules/own_words.h"

using namespace page;
using namespace blocks;

namespace {

/// What the customer agrees to, with the line to sign it on.
Block approval(const AppSettings& settings) {
    return Column{
        Text(tr("Please confirm this quote by signing below or replying to us. Work starts once we have your approval.")),
        Space(4),
        Text(settings.reportTermsText(false), {.size = 8, .color = color::muted}),
        Space(26),
        columns({signature(tr("Customer approval (signature and date)")), {}}, 30),
    }
        .together();
}

}  // namespace

Document buildQuote(const JobRecords& today) {
    const bool isSent = today.job.isQuoteCurrent();
    const JobRecords records = isSent ? today.asOf(*today.job.quoteSentAt) : today;
    const AppSettings& settings = records.shop.settings;
    const Fmt::Scope formats(settings);
    const Job job = isSent ? records.job : records.job.quotedNow(settings);  // it is printed to be handed out
    const auto until = job.quoteValidUntil(settings);

    const Block body = Column{
        columns({customerBox(records.customerOrNull(), settings), deviceBox(records.deviceOrNull())}).even(),
        Space(10),
        columns({
            kv(tr("Date"), fmtDate(*job.quoteSentAt)),
            kv(tr("Valid until"), until ? fmtDate(*until) : QString()),
            kv(tr("Technician"), job.technician),
        }),
        textSection(tr("Reported problem"), handedInWords(job.problem)),
        textSection(tr("Diagnosis"), job.findings),
        section(tr("Proposed repair"), when(!repairTitleOf(job).isEmpty(), Text(repairTitleOf(job), {.size = 10, .bold = true}))),
        section(tr("Price"), job.lineItems.isEmpty() ? Text(tr("No parts or labour added yet."), {.color = color::muted})
                                                     : lines(job, settings)),
        section(tr("Approval"), approval(settings)),
    };
    return PdfKit::a4Document(records.shop, tr("Quote {number}", {{"number", job.number}}), job.number, tr("Quote"), body);
}
