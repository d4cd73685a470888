#pragma once
#include "models/job.h"
#include "ui/kit/kit.h"

/// The one way in which any screen starts a job, opens a record and moves a job on.
/// `from` is any widget of the screen that asks. A flow ends when the user has answered
/// or left, and touches nothing more once that screen is gone.
namespace ui {

/// The tabs of the job page.
enum class JobTab { overview, checkIn, diagnose, repair, money };

/// Checks a device in, then shows the new job and prints its papers.
/// A customer or device that is known already is chosen from the start.
Task<> startNewJob(QWidget* from, QString customerId = {}, QString deviceId = {});

Task<> openJob(QWidget* from, QString jobId, JobTab tab = JobTab::overview);
Task<> openCustomer(QWidget* from, QString customerId);
Task<> openDevice(QWidget* from, QString deviceId);

/// Moves a job to another status, with the questions that belong to the step.
Task<> changeStatusFlow(QWidget* from, QString jobId, JobStatus target);
Task<> approveQuoteFlow(QWidget* from, QString jobId);  ///< the customer said yes
Task<> declineQuoteFlow(QWidget* from, QString jobId);  ///< the customer said no
Task<> pickPickupTime(QWidget* from, QString jobId);    ///< when the customer comes today
/// Why parts and labour of the job can't be changed now; empty: they can.
QString frozenLinesText(const Job& job);

}  // namespace ui
