#include "insights/job_warnings.h"
#include "models/format.h"
#include "models/money.h"
#include "reports/job_documents.h"
#include "ui/job/job_actions.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/customers_and_devices.h"
#include "ui/shared/papers.h"
#include "ui/shared/shop.h"

namespace ui {

// ---- status ----------------------------------------------------------------------------------

namespace {

Question moveBackQuestion(const Job& job, JobStatus target) {
    const bool asksAgain = job.approved && job.invoiceNumber.isEmpty() && target == JobStatus::awaitingApproval;
    return {.title = ::tr("Move {number} back to {status}?", {{"number", job.number}, {"status", label(target)}}),
            .message = asksAgain ? ::tr("The customer's approval no longer counts.")
                                 : ::tr("The job goes back a step. Nothing else changes."),
            .confirmLabel = ::tr("Move back")};
}

/// What becomes of the parts when nothing is repaired; a paragraph of its own.
QString aboutParts(const Job& job) {
    const auto isStocked = [](const LineItem& line) {
        const PriceItem* item = store().item(line.itemId);
        return item && item->stocked();
    };
    if (std::ranges::none_of(job.lineItems, isStocked)) return {};
    return "\n\n" + ::tr(job.status < JobStatus::ready
                             ? TL_TEXT("Its parts go back into stock, even those built in already. Take these out of the "
                                       "device first, or correct the stock afterwards.")
                             : TL_TEXT("Its parts are built in and don't go back into stock."));
}

Question cancelQuestion(const Job& job) {
    const QString message =
        ::tr(job.hasUnlockSecret()
                 ? TL_TEXT("The job is closed without a repair. The passcode is deleted. Payments stay on the job.")
                 : TL_TEXT("The job is closed without a repair. Payments stay on the job."));
    return {.title = ::tr("Cancel {number}?", {{"number", job.number}}),
            .message = message + aboutParts(job),
            .confirmLabel = ::tr("Cancel job"),
            .destructive = true,
            .cancelLabel = ::tr("Keep the job")};
}

/// Says that an invoice stands in the way of calling the repair off; false when there is none.
bool tellsInvoice(Caller from, const Job& job) {
    if (job.invoiceNumber.isEmpty()) return false;
    snack(from, ::tr("Invoice {number} is issued. Credit it on the Money tab before cancelling the job.",
                     {{"number", job.invoiceNumber}}));
    return true;
}

/// Before an answer counts: somebody else may have moved the job while the question was open.
void requireStatus(const QString& jobId, JobStatus shown) {
    const Job* job = store().job(jobId);
    if (!job || job->status != shown) throw ChangedMeanwhile();
}

/// A yes or a no answers a quote that has neither: somebody else may have noted one just now.
void requireUnanswered(const QString& jobId) {
    const Job* job = store().job(jobId);
    if (!job || !job->awaitsAnswer()) throw ChangedMeanwhile();
}

/// Whether the step stands for a repair that the customer has not agreed to yet, or not at this price. Nobody needs to
/// agree to what is billed already, when a job is called off, or when a device that is ready to collect is handed back.
bool needsApproval(const Job& job, JobStatus target) {
    if (job.isDearer(store().settings())) return target == JobStatus::ready;
    if (job.isAgreed() || !job.hasQuote() || target == JobStatus::cancelled) return false;
    const bool handsBack = job.status == JobStatus::ready && target == JobStatus::collected;
    return step(target) >= step(JobStatus::repairing) && !handsBack;
}

Question quoteQuestion(const Job& job, JobStatus target) {
    const QString amount = fmtMoney(job.totals(store().settings()).gross);
    const bool starts = step(target) == step(JobStatus::repairing), isDearer = job.isDearer(store().settings());
    return {.title = ::tr("Has the customer said yes to {amount}?", {{"amount", amount}}),
            .message = isDearer ? dearerText(job, store().settings())
                       : starts ? ::tr("The repair starts only when the customer agrees to the quote.")
                                : ::tr("No answer to the quote is noted yet."),
            .confirmLabel = starts ? ::tr("Yes, start the repair") : ::tr("Yes, mark ready"),
            .cancelLabel = ::tr("Not yet")};
}

/// Before a quote that was printed counts as given: somebody else may have added a part meanwhile.
void requireTotal(const QString& jobId, const Job& printed) {
    const Job* job = store().job(jobId);
    if (!job || !sameMoney(job->total(store().settings()), printed.total(store().settings()))) throw ChangedMeanwhile();
}

/// Of a customer who has just agreed to a repair of some size.
Task<> askForDeposit(Caller from, QString jobId) {
    const Job* job = store().job(jobId);
    const std::optional<double> deposit = job ? depositFor(*job, store().settings()) : std::nullopt;
    if (!deposit) co_return;
    const Question question{
        .title = ::tr("Take a deposit of {amount}?", {{"amount", fmtMoney(*deposit)}}),
        .message = ::tr("The shop asks for a deposit on repairs of this size. It is taken off the final bill."),
        .confirmLabel = ::tr("Take the deposit")};
    if (co_await confirm(from, question)) co_await recordPayment(from, jobId, deposit);
}

}  // namespace

Task<> changeStatusFlow(Caller from, QString jobId, JobStatus target, Said said) {
    const Job* job = store().job(jobId);
    if (!job || job->status == target) co_return;
    const JobStatus shown = job->status;
    const bool reopens = said == Said::reopen, cancels = target == JobStatus::cancelled;
    if (reopens == isOpen(shown)) throw ChangedMeanwhile();
    if (cancels && tellsInvoice(from, *job)) co_return;

    const bool returns = shown == JobStatus::collected;  // to where it stood before the hand-over
    const bool needsYes = said != Said::needsNoQuote && !returns && needsApproval(*job, target);
    const Question yes = quoteQuestion(*job, target);
    QList<Question> questions;
    if (cancels) questions << cancelQuestion(*job);
    if (step(target) < step(shown) && !reopens) questions << moveBackQuestion(*job, target);
    if (needsYes) questions << yes;
    for (const Question& question : std::as_const(questions))
        if (!co_await confirm(from, question)) co_return;

    requireStatus(jobId, shown);
    job = store().job(jobId);
    if (cancels && tellsInvoice(from, *job)) co_return;  // billed meanwhile
    if (needsYes && quoteQuestion(*job, target).title != yes.title) throw ChangedMeanwhile();  // the yes was to another amount
    if (needsYes) store().approveQuote(jobId, job->total(store().settings()));
    // A yes has begun the repair already, unless the job was past it.
    if (step(store().job(jobId)->status) != step(target) || !needsYes) store().setStatus(jobId, target);

    if (target == JobStatus::ready && !returns && isOpen(store().job(jobId)->status)) {  // the shop's own phone is done with it
        // What comes from its diagnosis without a line is hardly repaired.
        const bool wasDiagnosed = shown == JobStatus::diagnosing || shown == JobStatus::awaitingApproval;
        const bool isDoubtful = wasDiagnosed && store().job(jobId)->lineItems.isEmpty();
        co_await (said == Said::tellCustomer ? tellCustomer : announce)(from, jobId, MessageKind::ready, isDoubtful);
    }
    if (needsYes && step(target) == step(JobStatus::repairing)) co_await askForDeposit(from, jobId);
    const bool owesBack = cancels && isOwed(store().owedBack(*store().job(jobId)));
    if (owesBack && store().can(Permission::refunds)) co_await giveMoneyBack(from, jobId);
}

// ---- a quote and its answer -------------------------------------------------------------------

/// On paper, to who has neither phone nor e-mail.
static Task<> giveQuote(Caller from, QString jobId) {
    const Job given = store().job(jobId)->quotedNow(store().settings());
    if (!co_await printPaper(from, [given] { return JobDoc(JobDoc::quote).finish(store(), given); })) co_return;
    requireTotal(jobId, given);
    store().markQuoteSent(jobId);
}

Task<> sendQuoteFlow(Caller from, QString jobId) {
    const Job* job = store().job(jobId);
    if (!job) co_return;
    if (!job->hasQuote()) {
        snack(from, ::tr("Add parts and labour first."));
        if (!showJobTab(from, JobTab::repair)) co_return co_await openJob(from, jobId, JobTab::repair);
        co_return from.page()->focusIn("add line");
    }
    const Customer* customer = store().customer(job->customerId);
    if (!customer || contactLine(*customer).isEmpty()) co_return co_await giveQuote(from, jobId);
    co_await tellCustomer(from, jobId, MessageKind::quote);
}

Task<> approveQuoteFlow(Caller from, QString jobId) {
    requireUnanswered(jobId);
    store().approveQuote(jobId);
    co_await askForDeposit(from, jobId);
}

namespace {

QString declineExplanation(const Job& job) {
    return ::tr("Nothing is repaired. The job moves to Ready to collect so the device can be handed back.") +
           (job.isRepairing() ? aboutParts(job) : QString());
}

/// Asks whether the diagnosis is charged; dismissing it means that the customer did not say no.
class DiagnosisFeeDialog : public ScreenWith<bool> {
public:
    DiagnosisFeeDialog(QString explanation, double fee) : m_explanation(std::move(explanation)), m_fee(fee) {}

protected:
    View build() override {
        const QString question = tr("Charge the diagnosis fee of {amount}?", {{"amount", fmtMoney(m_fee)}});
        return DialogFrame{tr("Customer said no?"),
                           Text{m_explanation + "\n\n" + question, type::body, color::dim},
                           {TextButton{tr("Cancel"), [this] { close(); }}, TextButton{tr("No charge"), [this] { finish(false); }},
                            Button{tr("Charge the fee"), [this] { finish(true); }}}};
    }

private:
    const QString m_explanation;
    const double m_fee;
};

/// Whether to charge the fee; none when the customer did not say no.
Task<std::optional<bool>> askAboutDecline(Caller from, QString explanation) {
    const double fee = store().settings().diagnosisFee;
    if (fee > 0) co_return co_await showDialog<DiagnosisFeeDialog>(from, explanation, fee);
    const Question question{
        .title = ::tr("Customer said no?"), .message = explanation, .confirmLabel = ::tr("Customer said no")};
    co_return co_await confirm(from, question) ? std::optional(false) : std::nullopt;
}

}  // namespace

Task<> declineQuoteFlow(Caller from, QString jobId) {
    const Job* job = store().job(jobId);
    if (!job || tellsInvoice(from, *job)) co_return;
    const std::optional<bool> chargesFee = co_await askAboutDecline(from, declineExplanation(*job));
    if (!chargesFee) co_return;
    job = store().job(jobId);
    if (job && tellsInvoice(from, *job)) co_return;  // billed meanwhile
    requireUnanswered(jobId);
    store().declineQuote(jobId, *chargesFee);
}

// ---- pickup ----------------------------------------------------------------------------------

Task<> pickPickupTime(Caller from, QString jobId) {
    const Job* job = store().job(jobId);
    if (!job) co_return;
    const QTime now = timeOf(DateTime::now()), nextHour(qMin(now.hour() + 1, 23), 0);
    const QTime proposed = job->pickupAt ? timeOf(*job->pickupAt) : nextHour;
    const std::optional<QTime> picked =
        co_await pickTime(from, {.title = ::tr("Customer comes at…"), .initial = proposed, .earliest = now});
    if (picked) store().setPickup(jobId, momentOf(dayOf(DateTime::now()), *picked));
}

// ---- parts and labour ------------------------------------------------------------------------

QString frozenLinesText(const Job& job) {
    if (!job.linesFrozen()) return {};
    if (job.invoiceNumber.isEmpty())
        return ::tr(job.stockReturned
                        ? TL_TEXT("The job is cancelled and its parts are back in stock. Reopen it to change parts and labour.")
                        : TL_TEXT("The job is cancelled. Reopen it to change parts and labour."));
    return ::tr("Invoice {number} is issued. Lines and tax are locked; a credit note changes them.",
                {{"number", job.invoiceNumber}});
}

}  // namespace ui
