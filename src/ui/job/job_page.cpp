#include "ui/job/job_page.h"

#include <QTimer>

#include "ui/job/check_in_tab.h"
#include "ui/job/diagnose_tab.h"
#include "ui/job/job_actions.h"
#include "ui/job/next_step.h"
#include "ui/job/overview_tab.h"
#include "ui/job/repair_tab.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/record_form.h"
#include "ui/shared/staff_lock.h"

namespace ui {
namespace {

// ---- the menus of the title bar ------------------------------------------------------------------

/// The status as a pill; a click offers the others.
struct StatusMenu {
    QWidget* page;
    QString jobId;
    JobStatus current;
    using Widget = ClickableWidget;
    void update(ClickableWidget& w) const {
        const View face = Row{{Pill{label(current), stageColor(current), stageTextColor(current)},
                               when(isOpen(current),
                                    [] {
                                        return Icon{"arrow_drop_down", 22, color::dim};
                                    })},
                              2}
                              .pad(8, 8, 4, 8);
        const auto open = [&w, menu = *this] { showMenu(&w, menu.choices()); };
        Clickable{face, isOpen(current) ? Action(open) : Action(), ::tr("Change status"), 22}.update(w);
        w.setToolTip(::tr("Change status"));
    }
    std::vector<MenuItem> choices() const {
        std::vector<MenuItem> items;
        for (const JobStatus status : jobStages)
            items.push_back({.label = label(status),
                             .onChosen = [page = page, jobId = jobId, status] { return changeStatusFlow(page, jobId, status); },
                             .marked = status == current});
        return items;
    }
    UI_MODIFIERS
};

/// Whoever comes with a complaint is no reason to take a good invoice back.
Task<> askForComplaint(Caller from, QString jobId) {
    const Job* job = store().job(jobId);
    const Question question{
        .title = tr("Has the device come back?"),
        .message = tr("For a complaint check it in again: the new job tells whether it is under warranty, and invoice {number} "
                      "stays. If the invoice itself is wrong, credit it on the Money tab, then reopen the job.",
                      {{"number", job->invoiceNumber}}),
        .confirmLabel = tr("Check in again")};
    const QString customer = job->customerId, device = job->deviceId;
    if (co_await confirm(from, question)) co_await startNewJob(from, customer, device);
}

/// Back to where it stood: what was handed over by mistake is still ready, and whether the customer agreed is known.
Task<> reopenJob(Caller from, QString jobId) {
    const Job* job = store().job(jobId);
    if (!job) co_return;
    if (!job->invoiceNumber.isEmpty()) co_return co_await askForComplaint(from, jobId);
    const bool wasReady = job->status == JobStatus::collected && !job->isOwnRepair();
    const JobStatus before = wasReady ? JobStatus::ready : job->approved ? JobStatus::repairing : JobStatus::diagnosing;
    co_await changeStatusFlow(from, jobId, before, Said::reopen);
}

Task<> deleteJob(Caller from, QString jobId) {
    const Job* job = store().job(jobId);
    if (!job || !allowed(from, Permission::delete_)) co_return;
    const Question question{.title = tr("Delete {number}?", {{"number", job->number}}),
                            .message = tr("The job, its checks and notes will be removed. This cannot be undone."),
                            .confirmLabel = tr("Delete"),
                            .destructive = true};
    if (!co_await confirm(from, question)) co_return;
    job = store().job(jobId);
    if (job && job->keepForBooks()) co_return snack(from, tr("Invoiced jobs stay for the books"));
    store().requireWritable();
    from.page()->close();
    store().deleteJob(jobId);
}

View moreMenu(QWidget* page, const Job& job) {
    std::vector<MenuItem> items;
    items.push_back({tr("Message customer"), [page, id = job.id] { return messageCustomer(page, id); }, "chat"});
    const auto cancel = [page, id = job.id] { return changeStatusFlow(page, id, JobStatus::cancelled); };
    if (isOpen(job.status)) items.push_back({tr("Cancel job"), cancel, "block"});
    if (!isOpen(job.status)) items.push_back({tr("Reopen job"), [page, id = job.id] { return reopenJob(page, id); }, "undo"});
    if (job.keepForBooks())
        items.push_back({tr("Invoiced jobs stay for the books"), {}, "lock"});
    else if (store().can(Permission::delete_))
        items.push_back({tr("Delete job"), [page, id = job.id] { return deleteJob(page, id); }, "delete"});
    return MenuButton{std::move(items), tr("More for this job")};
}

}  // namespace

// ---- the page ----------------------------------------------------------------------------------

JobPage::JobPage(QString jobId, JobTab tab) : m_jobId(std::move(jobId)), m_tab(tab), m_focusedBefore(focusedJob().get()) {
    QTimer::singleShot(0, this, [this] { focusedJob().set(m_jobId); });
    focusIn("next step");
}

/// Listeners must not run while the page is being taken apart.
JobPage::~JobPage() {
    QTimer::singleShot(0, [before = m_focusedBefore] { focusedJob().set(before); });
}

void JobPage::showTab(JobTab tab) {
    m_tab = tab;
    rebuild();
}

/// What was typed may stand on another tab.
bool JobPage::isEdited() const { return (!m_newNote.isBlank() || !m_newStep.isBlank()) && store().job(m_jobId); }

View JobPage::tab() {
    switch (m_tab) {
        case JobTab::overview:
            return part<OverviewTab>(m_jobId, &m_newNote);
        case JobTab::checkIn:
            return part<CheckInTab>(m_jobId);
        case JobTab::diagnose:
            return part<DiagnoseTab>(m_jobId);
        case JobTab::repair:
            return part<RepairTab>(m_jobId, &m_newStep);
        default:
            return moneyTab(m_jobId);
    }
}

View JobPage::build() {
    const Job* job = store().job(m_jobId);
    if (!job) return PageFrame{.body = Text{.text = tr("This job was deleted."), .textAlign = Qt::AlignHCenter}};

    const Device* device = store().device(job->deviceId);
    const auto message = [this] { return messageCustomer(this, m_jobId); };
    const Views actions{when(isWide(this),
                             [&] {
                                 return IconButton{"chat", tr("Message customer"), message};
                             }),
                        StatusMenu{this, m_jobId, job->status}, moreMenu(this, *job)};
    const TabBar tabs{{tr("Overview"), tr("Check-in"), tr("Diagnose"), tr("Repair"), tr("Money")},
                      int(m_tab),
                      [this](int chosen) { showTab(JobTab(chosen)); },
                      {"dashboard", "inventory_2", "monitor_heart", "handyman", "payments"}};
    return Column{{PageBar{.title = job->number, .subtitle = device ? device->title() : tr("Unknown device"), .actions = actions},
                   tabs, tab().expand(), nextStepBar(this, *job).key("next step")},
                  0};
}

Task<> openJob(Caller from, QString jobId, JobTab tab) {
    const auto* open = dynamic_cast<JobPage*>(&Navigator::of(from).top());  // its own label was scanned there
    if (!open || open->jobId() != jobId) co_await pushPage<JobPage>(from, jobId, tab);
}

}  // namespace ui
