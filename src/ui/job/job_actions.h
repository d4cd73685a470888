#pragma once
#include "models/job.h"
#include "ui/jobs/job_flows.h"

/// What the tabs of the job page share. `from` is any widget of the page.
namespace ui {

/// Turns to another tab of the job page around `from`; nothing happens elsewhere.
void showJobTab(QWidget* from, JobTab tab);

/// Opens the message that the customer most likely gets now.
Task<> messageCustomer(QWidget* from, QString jobId);

/// Changes the stored job. While nothing can be saved the user is told instead, and the answer is false.
bool changeJob(QWidget* from, const QString& jobId, const std::function<void(Job&)>& edit);

/// Tells what was removed, and offers to take it back for as long as the message stays.
/// `undo` may run when the page has gone: it names records by their ids.
void undoSnack(QWidget* from, const QString& text, Action undo);

}  // namespace ui
