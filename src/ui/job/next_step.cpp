#include "ui/job/next_step.h"

#include "insights/job_warnings.h"
#include "models/format.h"
#include "models/money.h"
#include "ui/job/job_actions.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/tinted.h"

namespace ui {

// ---- what the buttons do -----------------------------------------------------------------------

namespace {

Task<> moveOn(Caller from, QString jobId, JobStatus target, JobTab work, Said said) {
    co_await changeStatusFlow(from, jobId, target, said);
    const Job* job = store().job(jobId);
    if (job && job->status == target) showJobTab(from, work);
}

/// The customer thought better of their no.
void quoteAgain(QWidget* page, const QString& jobId) {
    store().reopenQuote(jobId);
    showJobTab(page, JobTab::repair);
}

Task<> customerSaidYes(Caller from, QString jobId) {
    co_await approveQuoteFlow(from, jobId);
    showJobTab(from, JobTab::repair);
}

Task<> addFirstLine(Caller page, QString jobId) {
    showJobTab(page, JobTab::repair);
    co_await addLineFlow(page, jobId);
    if (page) page.page()->focusIn("next step");  // the button that led here has gone
}

// ---- what comes next -----------------------------------------------------------------------------

/// Of a job whose device leaves the shop.
QString whatIsOwed(const Job& job) {
    const double due = store().balance(job), back = store().owedBack(job);
    if (isOwed(back)) return tr("{amount} to give back", {{"amount", fmtMoney(back)}});
    if (isOwed(due))
        return tr(job.byPost ? TL_TEXT("{amount} to pay") : TL_TEXT("{amount} to pay at collection"),
                  {{"amount", fmtMoney(due)}});
    if (!isOwed(job.netPaid())) return tr("Nothing to pay");
    return job.byPost ? tr("Paid") : tr("Paid, ready to hand over");
}

struct NextStep {
    QString prompt;
    Views buttons;
};

/// What fits the state of a job.
class Offers {
public:
    Offers(QWidget* page, const Job& job) : m_page(page), m_job(job) {}
    NextStep next() const;

private:
    NextStep checkIn() const;
    NextStep diagnosis() const;
    NextStep answer() const;
    NextStep repair() const;
    NextStep handOver() const;
    NextStep payment() const;

    template <class F>
    Action run(F flow) const {
        return [page = m_page, id = m_job.id, flow] { return flow(page, id); };
    }
    Action to(JobStatus target, JobTab work, Said said = Said::nothing) const {
        return [=, page = m_page, id = m_job.id] { return moveOn(page, id, target, work, said); };
    }
    QString amount() const { return fmtMoney(m_job.total(store().settings())); }
    Button sendQuote() const {
        return {tr("Send quote · {amount}", {{"amount", amount()}}), run(sendQuoteFlow), "request_quote"};
    }
    /// The answer to "What does it cost?", while the job has none.
    View priceList() const {
        return when(!m_job.hasQuote() && !m_job.linesFrozen(), [this] {
            return OutlinedButton{tr("Price list"), run(addFirstLine), "sell"};
        });
    }
    View declinedQuote() const {
        return when(m_job.canQuoteAgain(), [this] {
            return OutlinedButton{tr("Quote again"), run(quoteAgain), "request_quote"};
        });
    }

    QWidget* const m_page;
    const Job& m_job;
};

NextStep Offers::next() const {
    if (m_job.awaitsAnswer()) return answer();
    switch (m_job.status) {
        case JobStatus::intake:
            return checkIn();
        case JobStatus::diagnosing:
        case JobStatus::awaitingApproval:
            return diagnosis();
        case JobStatus::repairing:
        case JobStatus::testing:
            return repair();
        case JobStatus::ready:
            return handOver();
        default:
            return payment();
    }
}

NextStep Offers::checkIn() const {
    const bool isSigned = !m_job.intakeSignature.isEmpty();
    const Action diagnose = to(JobStatus::diagnosing, JobTab::diagnose);
    if (store().isForShop(m_job))
        return {tr("The shop has it for sale."), {Button{tr("Start diagnosis"), diagnose, "play_arrow"}, priceList()}};
    if (isSigned || m_job.byPost)  // whose customer isn't there to sign
        return {isSigned ? tr("Checked in and signed") : tr("Received by post"),
                {Button{tr("Start diagnosis"), diagnose, "play_arrow"}, priceList()}};
    const auto sign = [page = m_page] {
        showJobTab(page, JobTab::checkIn);
        static_cast<Screen*>(page)->focusIn("photos");
    };
    return {
        tr("Finish the check-in with the customer"),
        {Button{tr("Photos and signature"), sign, "inventory_2"}, OutlinedButton{tr("Start diagnosis"), diagnose}, priceList()}};
}

NextStep Offers::diagnosis() const {
    if (m_job.isAgreed())
        return {tr("Diagnosis done?"), {Button{tr("Start the repair"), to(JobStatus::repairing, JobTab::repair), "handyman"}}};
    const TextButton withoutQuote{tr("Repair without a quote"), to(JobStatus::repairing, JobTab::repair, Said::needsNoQuote)};
    if (m_job.hasQuote()) return {tr("Diagnosis done?"), {sendQuote(), withoutQuote}};
    return {tr("Add parts and labour, then send the quote"),
            {Button{tr("Price list"), run(addFirstLine), "sell"}, declinedQuote(), withoutQuote}};
}

NextStep Offers::answer() const {
    const AppSettings& settings = store().settings();
    const OutlinedButton no{tr("Customer said no"), run(declineQuoteFlow)};
    if (const QString changed = changedQuoteText(m_job, settings); !changed.isEmpty())
        return {changed, {sendQuote(), OutlinedButton{tr("Customer said yes"), run(customerSaidYes)}, no}};
    const auto send = [&] {
        return TextButton{m_job.quoteSentAt ? tr("Send quote again") : tr("Send quote"), run(sendQuoteFlow)};
    };
    return {tr("Did the customer say yes to {amount}?", {{"amount", amount()}}),
            {Button{tr("Customer said yes"), run(customerSaidYes), "thumb_up"}, no,
             when(!m_job.isQuoteCurrent() || m_job.quoteExpired(settings), send)}};
}

NextStep Offers::repair() const {
    const bool isTold = !store().isShopsOwn(m_job);
    const QString ready = isTold ? tr("Mark ready and tell the customer") : tr("Mark ready");
    const Action markReady = [page = m_page, id = m_job.id, said = isTold ? Said::tellCustomer : Said::nothing] {
        return changeStatusFlow(page, id, JobStatus::ready, said);
    };
    if (m_job.isDearer(store().settings()))
        return {dearerText(m_job, store().settings()), {sendQuote(), OutlinedButton{ready, markReady, "check"}}};
    return {tr("Repaired and tested?"), {Button{ready, markReady, "check"}, priceList(), declinedQuote()}};
}

NextStep Offers::handOver() const {
    const Action open = run(showCollectPage);
    return {whatIsOwed(m_job),
            {m_job.byPost ? Button{tr("Send back"), open, "local_shipping"} : Button{tr("Collect"), open, "handshake"},
             declinedQuote()}};
}

/// Of a device that has left: somebody comes to pay the invoice.
NextStep Offers::payment() const {
    return {tr("{amount} to pay", {{"amount", fmtMoney(store().invoiceBalance(m_job))}}),
            {Button{tr("Record payment"), [page = m_page, id = m_job.id] { return recordPayment(page, id); }, "payments"}}};
}

/// Whoever follows the buttons would bill what an earlier repair may cover.
bool mayBeUnderWarranty(const Job& job) {
    return store().job(job.warrantyOfJobId) && job.invoiceNumber.isEmpty() && isOwed(job.total(store().settings()));
}

}  // namespace

View nextStepBar(QWidget* page, const Job& job) {
    if (!isOpen(job.status) && !store().isUnpaid(job)) return {};
    NextStep next = Offers(page, job).next();
    if (mayBeUnderWarranty(job)) next.prompt = tr("Possible warranty return") + ". " + next.prompt;
    if (job.isRefused()) next.prompt = tr("Declined by the customer.") + " " + next.prompt;
    const auto message = [page, id = job.id] { return messageCustomer(page, id); };
    if (!store().isShopsOwn(job)) next.buttons.push_back(IconButton{"chat", tr("Message customer"), message});
    // Each step has buttons of its own, so that a double click never takes the one after the next as well.
    const QString key = nameOf(job.status) + (job.awaitsAnswer() ? "?" : "");
    return Bar{Wrap{{Text{next.prompt, type::small.sized(13.5), color::dim},
                     Wrap{std::move(next.buttons), 8, 8, Spread::End}.key(key).expand()},
                    12},
               false,
               {16, 10, 16, 10}};
}

// ---- the five steps -----------------------------------------------------------------------------

View jobSteps(const QWidget* page, const Job& job) {
    const int current = step(job.status);
    const int room = page->window()->width() - 2 * pagePadding(page).left() - 2 * Panel{}.padding.left();
    const bool labelled = room >= 560;

    const auto segment = [&](JobStatus stage) {
        const int place = step(stage);
        const bool isCurrent = place == current;
        const QColor ink = job.status == JobStatus::cancelled || place > current ? color::input
                           : isCurrent                                           ? color::accent
                                                                                 : color::good;
        const auto text = [&] {
            return Text{label(stage), isCurrent ? type::small.sized(12.5).semibold() : type::small.sized(12.5),
                        isCurrent ? color::text : color::dim, 2};
        };
        return Column{{Tinted{Spacer{}, ink, 3}.height(6), when(labelled, text)}, 8};
    };
    const QString title =
        isOpen(job.status) ? tr("Step {n} of 5 · {status}", {{"n", QString::number(current + 1)}, {"status", label(job.status)}})
                           : label(job.status);
    return Column{{Text{title, type::section},
                   ResponsiveGrid{.children = each(jobStages, segment), .spacing = 6, .columns = [](int) { return 5; }}},
                  14};
}

}  // namespace ui
