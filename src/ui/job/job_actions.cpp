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

void offerUndo(Caller from, const QString& text, const std::function<bool()>& canUndo, Action undo) {
    offerWhile(canUndo, from, {.text = text, .actionLabel = tr("Undo"), .action = std::move(undo)});
}

}  // namespace ui
