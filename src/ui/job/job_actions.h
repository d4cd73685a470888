#pragma once
#include "models/job.h"
#include "ui/pages.h"
#include "ui/shared/shop.h"

/// What the tabs of the job page share. `from` is any widget of the page.
namespace ui {

/// Turns to another tab of the job page around `from`; false when there is none.
bool showJobTab(QWidget* from, JobTab tab);

/// Why parts and labour of the job can't be changed now; empty: they can.
QString frozenLinesText(const Job& job);

/// Adds something from the price list to the job, or, as the same dialog offers, a line of its own or a call-out.
Task<> addLineFlow(Caller from, QString jobId);
Task<> showCalloutDialog(Caller from, QString jobId);

/// Tells what was changed on a job, and offers to take it back while `canUndo`, at most until the job moves on: once the
/// customer has answered, a line would be charged without having been agreed to.
void offerUndo(Caller from, const QString& jobId, const QString& text, const std::function<bool(const Job&)>& canUndo,
               Action undo);

/// Removes a note, a step or a check and offers to bring it back to its place. Some have no id: the entry is found where it
/// was shown, else wherever the same stands now.
template <class T>
void removeEntry(Caller from, const QString& jobId, QList<T> Job::*list, const T& entry, qsizetype shownAt, const QString& text) {
    const Job* job = store().job(jobId);
    const QList<T> entries = job ? job->*list : QList<T>();
    const qsizetype at = shownAt < entries.size() && entries[shownAt] == entry ? shownAt : entries.indexOf(entry);
    if (at < 0) return;
    const qsizetype alike = entries.count(entry);
    store().editJob(jobId, [&](Job& stored) { (stored.*list).removeAt(at); });
    const auto isMissing = [=](const Job& now) { return (now.*list).count(entry) < alike; };
    offerUndo(from, jobId, text, isMissing, [=] {
        store().editJob(jobId, [&](Job& stored) { (stored.*list).insert(qMin(at, (stored.*list).size()), entry); });
    });
}

}  // namespace ui
