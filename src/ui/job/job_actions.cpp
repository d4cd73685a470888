#include "ui/job/job_actions.h"

#include "insights/message_templates.h"
#include "ui/job/job_page.h"
#include "ui/pages.h"
#include "ui/shared/common.h"

namespace ui {
namespace {

MessageKind messageKindFor(const Job& job) {
    for (const MessageKind kind : {MessageKind::received, MessageKind::quote, MessageKind::ready, MessageKind::reminder})
        if (suits(kind, job, store())) return kind;
    return MessageKind::custom;
}

}  // namespace

bool showJobTab(QWidget* from, JobTab tab) {
    auto* page = around<JobPage>(from);
    if (page) page->showTab(tab);
    return page;
}

Task<> messageCustomer(Caller from, QString jobId) {
    if (const Job* job = store().job(jobId)) co_await showMessageDialog(from, jobId, messageKindFor(*job));
}

void offerUndo(Caller from, const QString& jobId, const QString& text, const std::function<bool(const Job&)>& canUndo,
               Action undo) {
    const Job* job = store().job(jobId);
    const auto holds = [=, status = job ? job->status : JobStatus()] {
        const Job* now = store().job(jobId);
        return now && now->status == status && canUndo(*now);
    };
    offerWhile(holds, from, {.text = text, .actionLabel = tr("Undo"), .action = std::move(undo)});
}

}  // namespace ui
