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

/// Tells what was removed, and offers to take it back while `canUndo`.
/// Both may run when the page has gone: they name records by their ids.
void offerUndo(Caller from, const QString& text, const std::function<bool()>& canUndo, Action undo);

// Notes and steps have no id. An entry is found by its content: at the place where it was shown, else wherever it is now.

/// Where the entry stands now; -1 when it was changed or removed elsewhere.
template <class T>
qsizetype placeOf(const QList<T>& list, const T& entry, qsizetype shownAt) {
    return list.value(shownAt) == entry && shownAt < list.size() ? shownAt : list.indexOf(entry);
}

template <class T>
void changeEntry(const QString& jobId, QList<T> Job::*list, const T& entry, qsizetype shownAt,
                 const std::function<void(T&)>& edit) {
    const Job* job = store().job(jobId);
    const qsizetype at = job ? placeOf(job->*list, entry, shownAt) : -1;
    if (at >= 0) store().editJob(jobId, [&](Job& stored) { edit((stored.*list)[at]); });
}

/// Removes the entry and offers to bring it back to its place.
template <class T>
void removeEntry(Caller from, const QString& jobId, QList<T> Job::*list, const T& entry, qsizetype shownAt, const QString& text) {
    const Job* job = store().job(jobId);
    const qsizetype at = job ? placeOf(job->*list, entry, shownAt) : -1;
    if (at < 0) return;
    const qsizetype alike = (job->*list).count(entry);
    store().editJob(jobId, [&](Job& stored) { (stored.*list).removeAt(at); });
    const auto isMissing = [=] {
        const Job* now = store().job(jobId);
        return now && (now->*list).count(entry) < alike;
    };
    offerUndo(from, text, isMissing, [=] {
        store().editJob(jobId, [&](Job& stored) { (stored.*list).insert(qMin(at, (stored.*list).size()), entry); });
    });
}

}  // namespace ui
