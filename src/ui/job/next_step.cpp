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

Task<> moveOn(QWidget* widget, QString jobId, JobStatus target, JobTab work) {
    const Caller page(widget);
    co_await changeStatusFlow(page, jobId, target);
    const Job* job = store().job(jobId);
    if (job && job->status == target) showJobTab(page, work);
}

void repairWithoutQuote(QWidget* page, const QString& jobId) {
    if (!mayWrite(page)) return;
    store().setStatus(jobId, JobStatus::repairing);  // nobody asked, so the history tells of no answer
    showJobTab(page, JobTab::repair);
}

Task<> customerSaidYes(QWidget* widget, QString jobId) {
    const Caller page(widget);
    co_await approveQuoteFlow(page, jobId);
    showJobTab(page, JobTab::repair);
}

Task<> addFirstLine(QWidget* page, QString jobId) {
    showJobTab(page, JobTab::repair);
    return addLineFlow(page, jobId);
}

// ---- what comes next -----------------------------------------------------------------------------

struct NextStep {
    QString prompt;
    Views buttons;
};

/// Of a job whose device leaves the shop.
QString whatIsOwed(const Job& job) {
    const double due = job.balance(store().settings()), back = job.owedBack(store().settings());
    if (isOwed(back)) return tr("{amount} to give back", {{"amount", fmtMoney(back)}});
    if (isOwed(due))
        return tr(job.byPost ? TL_TEXT("{amount} to pay") : TL_TEXT("{amount} to pay at collection"), {{"amount", fmtMoney(due)}});
    if (!isOwed(job.netPaid())) return tr("Nothing to pay");
    return job.byPost ? tr("Paid") : tr("Paid, ready to hand over");
}

NextStep nextStepOf(QWidget* page, const Job& job) {
    const auto run = [page, id = job.id](auto action) { return Action([=] { return action(page, id); }); };
    const auto to = [page, id = job.id](JobStatus target, JobTab work) {
        return Action([=] { return moveOn(page, id, target, work); });
    };
    const QString amount = fmtMoney(job.totals(store().settings()).gross);
    const Action diagnose = to(JobStatus::diagnosing, JobTab::diagnose), priceList = run(addFirstLine);
    const Button send{tr("Send quote · {amount}", {{"amount", amount}}), run(sendQuoteFlow), "request_quote"};
    const TextButton withoutQuote{tr("Repair without a quote"), run(repairWithoutQuote)};
    // The answer to "What does it cost?"
    const View price = when(!job.hasQuote() && !job.linesFrozen(), [&] { return OutlinedButton{tr("Price list"), priceList, "sell"}; });

    if (job.awaitsAnswer())
        return {tr("Did the customer say yes to {amount}?", {{"amount", amount}}),
                {Button{tr("Customer said yes"), run(customerSaidYes), "thumb_up"},
                 OutlinedButton{tr("Customer said no"), run(declineQuoteFlow)},
                 when(!job.quoteSentAt, [&] { return TextButton{tr("Send quote"), run(sendQuoteFlow)}; })}};
    switch (job.status) {
        case JobStatus::intake: {
            const bool isSigned = !job.intakeSignature.isEmpty();
            if (isSigned || job.byPost)  // whose customer isn't there to sign
                return {isSigned ? tr("Checked in and signed") : tr("Received by post"),
                        {Button{tr("Start diagnosis"), diagnose, "play_arrow"}, price}};
            const auto toCheckIn = [page] {
                showJobTab(page, JobTab::checkIn);
                static_cast<Screen*>(page)->focusIn("photos");
            };
            return {tr("Finish the check-in with the customer"),
                    {Button{tr("Photos and signature"), toCheckIn, "inventory_2"}, OutlinedButton{tr("Start diagnosis"), diagnose},
                     price}};
        }
        case JobStatus::diagnosing:
        case JobStatus::awaitingApproval:
            if (job.approved || job.linesFrozen())  // there is nothing to ask any more
                return {tr("Diagnosis done?"), {Button{tr("Start the repair"), to(JobStatus::repairing, JobTab::repair), "handyman"}}};
            if (job.hasQuote()) return {tr("Diagnosis done?"), {send, withoutQuote}};
            return {tr("Add parts and labour, then send the quote"), {Button{tr("Price list"), priceList, "sell"}, withoutQuote}};
        case JobStatus::repairing:
        case JobStatus::testing: {
            const QString ready = tr("Mark ready and tell the customer");
            const auto markReady = [page, id = job.id] { return changeStatusFlow(page, id, JobStatus::ready); };
            if (job.isDearer(store().settings()))
                return {dearerText(job, store().settings()), {send, OutlinedButton{ready, markReady, "check"}}};
            return {tr("Repaired and tested?"), {Button{ready, markReady, "check"}, price}};
        }
        default:
            return {whatIsOwed(job), {job.byPost ? Button{tr("Send back"), run(showCollectPage), "local_shipping"}
                                                 : Button{tr("Collect"), run(showCollectPage), "handshake"}}};
    }
}

}  // namespace

View nextStepBar(QWidget* page, const Job& job) {
    if (!isOpen(job.status)) return {};
    NextStep next = nextStepOf(page, job);
    next.buttons.push_back(IconButton{"chat", tr("Message customer"), [page, id = job.id] { return messageCustomer(page, id); }});
    // Each status has buttons of its own, so that a double click never takes the step after the next as well.
    return Bar{
        Wrap{{Text{next.prompt, type::small.sized(13.5), color::dim},
              Wrap{std::move(next.buttons), 8, 8, Spread::End}.key(nameOf(job.status)).expand()},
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
