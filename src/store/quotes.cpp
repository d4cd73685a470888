#include <algorithm>

#include "l10n/l10n.h"
#include "models/format.h"
#include "models/money.h"
#include "store/app_store.h"
#include "util/numbers.h"

namespace {

LineItem serviceLine(const QString& description, double qty, double unitPrice) {
    return {.description = description, .qty = qty, .unitPrice = unitPrice, .isPart = false};
}

}  // namespace

double AppStore::priceForJob(const Job& job, double price) const {
    const Totals ofJob = job.totals(settings());
    const Totals totals = Totals::of(settings().pricesIncludeTax, price, ofJob.rate);
    return round2(ofJob.inclusive ? totals.gross : totals.net);
}

bool AppStore::isDiscount(const Job& job, const LineItem& line) const {
    const PriceItem* item = this->item(line.itemId);
    return item && line.unitPrice < priceForJob(job, item->price) - MoneyTolerance;
}

Job* AppStore::jobOpenForLines(const QString& jobId) {
    Job* job = m_data.jobs.edit(jobId);
    return job && !job->linesFrozen() ? job : nullptr;
}

bool AppStore::addLine(const QString& jobId, LineItem line) {
    const Job* job = this->job(jobId);
    if (job && isDiscount(*job, line)) require(Permission::discounts);
    return insertLine(jobId, line, INT_MAX);
}

bool AppStore::insertLine(const QString& jobId, LineItem line, int index) {
    Job* job = jobOpenForLines(jobId);
    if (!job) return false;
    const MovedAmounts before = movedBy(*job);
    job->lineItems.insert(std::clamp<qsizetype>(index, 0, job->lineItems.size()), line);
    move(movedBy(*job) - before);
    touch(jobId);
    return true;
}

bool AppStore::changeLine(const QString& jobId, LineItem before, LineItem after) {
    Job* job = jobOpenForLines(jobId);
    const qsizetype at = job ? job->lineItems.indexOf(before) : -1;
    if (at < 0) return false;
    const bool isCheaper = after.itemId != before.itemId || after.unitPrice < before.unitPrice;
    if (isCheaper && isDiscount(*job, after)) require(Permission::discounts);
    const MovedAmounts moved = movedBy(*job);
    job->lineItems[at] = after;
    move(movedBy(*job) - moved);
    touch(jobId);
    return true;
}

bool AppStore::removeLine(const QString& jobId, LineItem line) {
    Job* job = jobOpenForLines(jobId);
    if (!job) return false;
    const MovedAmounts before = movedBy(*job);
    if (!job->lineItems.removeOne(line)) return false;
    move(movedBy(*job) - before);
    touch(jobId);
    return true;
}

std::optional<LineItem> AppStore::addItemToJob(const QString& jobId, const QString& itemId) {
    const Job* job = this->job(jobId);
    const PriceItem* item = this->item(itemId);
    if (!job || !item) return {};
    const LineItem line{.description = item->name,
                        .qty = 1,
                        .unitPrice = priceForJob(*job, item->price),
                        .isPart = item->kind == ItemKind::part,
                        .itemId = item->id,
                        .unitCost = item->cost};
    return addLine(jobId, line) ? std::optional(line) : std::nullopt;
}

void AppStore::addCallout(const QString& jobId, bool callout, double distance) {
    Job* job = jobOpenForLines(jobId);
    if (!job) return;
    if (callout && settings().calloutFee > 0)
        job->lineItems << serviceLine(tr("Call-out fee"), 1, priceForJob(*job, settings().calloutFee));
    if (distance > 0 && settings().mileageRate > 0) {
        const QString unit = settings().miles ? tr("mi") : tr("km");
        job->lineItems << serviceLine(tr("Travel ({distance} {unit})", {{"distance", fmtNum(distance)}, {"unit", unit}}),
                                      distance, priceForJob(*job, settings().mileageRate));
    }
    touch(jobId);
}

void AppStore::markQuoteSent(const QString& jobId) {
    Job* job = m_data.jobs.edit(jobId);
    if (!job) return;
    job->quoteSentAt = DateTime::now();
    job->approved = false;  // an earlier yes was to another quote
    if (job->status < JobStatus::awaitingApproval) job->status = JobStatus::awaitingApproval;
    addSystemNote(*job, tr("Quote sent: {amount}", {{"amount", fmtMoney(job->totals(settings()).gross)}}));
    touch(jobId);
}

void AppStore::approveQuote(const QString& jobId) {
    Job* job = m_data.jobs.edit(jobId);
    if (!job) return;
    job->approved = true;
    job->approvedTotal = job->total(settings());
    addSystemNote(*job, tr("Customer said yes to the quote"));
    if (job->status < JobStatus::repairing)
        setStatus(jobId, JobStatus::repairing);
    else
        touch(jobId);
}

void AppStore::declineQuote(const QString& jobId, bool chargeFee) {
    Job* job = jobOpenForLines(jobId);
    if (!job || !isOpen(job->status)) return;
    job->approved = false;
    job->approvedTotal.reset();
    job->quoteSentAt.reset();
    job->formIssuedAt.reset();
    const MovedAmounts before = movedBy(*job);
    const auto declined = std::ranges::stable_partition(job->lineItems, &LineItem::isReturnShipping);
    std::ranges::copy(declined, std::back_inserter(job->declinedLines));
    job->lineItems.erase(declined.begin(), declined.end());
    if (chargeFee && settings().diagnosisFee > 0)
        job->lineItems << serviceLine(tr("Diagnosis fee"), 1, priceForJob(*job, settings().diagnosisFee));
    move(movedBy(*job) - before);
    addSystemNote(*job, tr("Customer said no to the quote"));
    if (job->status == JobStatus::ready)
        touch(jobId);
    else
        setStatus(jobId, JobStatus::ready);
}
