#include "ui/job/job_page.h"

#include <QTimer>

#include "models/format.h"
#include "ui/check_in/check_in_page.h"
#include "ui/messages/message_dialog.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/customers_and_devices.h"

namespace ui {
namespace {

/// The message that a customer most likely gets now.
MessageKind messageKindFor(const Job& job) {
    switch (job.status) {
        case JobStatus::intake:
        case JobStatus::diagnosing:
            return MessageKind::received;
        case JobStatus::awaitingApproval:
            return MessageKind::quote;
        case JobStatus::ready:
            return MessageKind::ready;
        default:
            return job.isOverdue(store().settings()) ? MessageKind::reminder : MessageKind::custom;
    }
}

/// The status as a pill; a click offers the others.
struct StatusMenu {
    QWidget* page;
    QString jobId;
    JobStatus current;
    using Widget = ClickableWidget;
    void update(ClickableWidget& w) const {
        const View face = Row{{Pill{label(current), stageColor(current), stageTextColor(current)},
                               when(isOpen(current), [] { return Icon{"arrow_drop_down", 22, color::dim}; })},
                              2}
                              .pad(8, 8, 4, 8);
        const auto open = [&w, menu = *this] { showMenu(&w, menu.choices()); };
        Clickable{face, isOpen(current) ? Action(open) : Action(), ::tr("Change status"), 22}.update(w);
        w.setToolTip(::tr("Change status"));
    }
    std::vector<MenuItem> choices() const {
        std::vector<MenuItem> items;
        for (const JobStatus status :
             {JobStatus::intake, JobStatus::diagnosing, JobStatus::awaitingApproval, JobStatus::repairing, JobStatus::ready})
            items.push_back({.label = label(status),
                             .onChosen = [page = page, jobId = jobId, status] { return changeStatusFlow(page, jobId, status); },
                             .marked = status == current});
        return items;
    }
    UI_MODIFIERS
};

View recordPanel(const QString& icon, QColor ink, const QString& title, const QStringList& details, Action onTap) {
    QStringList told = details;
    told.removeAll({});
    const View texts = Column{{Text{title, type::section},
                               when(!told.isEmpty(), [&] { return Text{told.join(" · "), type::small, color::dim}; })},
                              2}
                           .expand();
    return Panel{.child = Row{{IconBadge{icon, ink}, texts, Icon{"chevron_right", 20, color::dim}}, 14},
                 .onTap = std::move(onTap),
                 .label = title};
}

View customerPanel(QWidget* page, const Customer* customer) {
    if (!customer) return Panel{Text{::tr("Unknown customer"), type::section, color::dim}};
    return recordPanel(iconOf(customer->kind), color::accentSoft, customer->name, {customer->phone, customer->email},
                       [page, id = customer->id] { return openCustomer(page, id); });
}

View devicePanel(QWidget* page, const Device* device, QColor ink) {
    if (!device) return Panel{Text{::tr("Unknown device"), type::section, color::dim}};
    return recordPanel(iconOf(device->type), ink, device->title(),
                       {label(device->type), device->serial.isEmpty() ? QString() : "S/N " + device->serial},
                       [page, id = device->id] { return openDevice(page, id); });
}

View intakePanel(const Job& job) {
    const QString problem = job.problem.trimmed();
    const View details =
        Column{{InfoRow{::tr("Handed in"), job.accessories}, InfoRow{::tr("Condition"), job.condition},
                InfoRow{::tr("Technician"), job.technician}, InfoRow{::tr("Created"), fmtDateTime(job.createdAt)}},
               0};
    return Panel{
        Column{{SectionTitle{::tr("Check-in")}, when(!problem.isEmpty(), [&] { return selectable(problem); }), details}, 8}};
}

}  // namespace

JobPage::JobPage(QString jobId, JobTab tab) : m_jobId(std::move(jobId)), m_tab(tab), m_focusedBefore(focusedJob().get()) {
    QTimer::singleShot(0, this, [this] { focusedJob().set(m_jobId); });
}

/// Listeners must not run while the page is being taken apart.
JobPage::~JobPage() {
    QTimer::singleShot(0, [before = m_focusedBefore] { focusedJob().set(before); });
}

void JobPage::showTab(JobTab tab) {
    m_tab = tab;
    rebuild();
}

View JobPage::build() {
    const Job* job = store().job(m_jobId);
    if (!job) return PageFrame{.body = Text{.text = tr("This job was deleted."), .textAlign = Qt::AlignHCenter}};
    const auto message = [this, kind = messageKindFor(*job)] { return showMessageDialog(this, m_jobId, kind); };
    const auto print = [this] { return printCheckIn(this, m_jobId); };
    return PageFrame{.title = job->number,
                     .body = Column{{devicePanel(this, store().device(job->deviceId), stageColor(job->status)),
                                     customerPanel(this, store().customer(job->customerId)), intakePanel(*job)},
                                    14},
                     .actions = {StatusMenu{this, m_jobId, job->status}},
                     .bottom = Wrap{{OutlinedButton{tr("Print receipt and label"), print, "print"},
                                     Button{tr("Message customer"), message, "chat"}},
                                    8,
                                    8,
                                    Spread::End}};
}

}  // namespace ui
