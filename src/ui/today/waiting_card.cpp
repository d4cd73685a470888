#include "models/format.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/today/cards.h"

namespace ui {
namespace {

constexpr int shownJobs = 4;

/// How long the customer has been thinking.
QString quoteAge(const Job& job, DateTime now) {
    const AppSettings& settings = store().settings();
    if (job.quoteExpired(settings, now)) return ::tr("Quote expired {date}", {{"date", fmtDate(*job.quoteValidUntil(settings))}});
    if (!job.quoteSentAt) return ::tr("No quote was sent.");
    const int days = daysBetween(*job.quoteSentAt, now);
    return days > 0 ? ::trn(days, "Quote sent 1 day ago", "Quote sent {n} days ago") : ::tr("Quote sent today");
}

View jobRow(const Job& job, const Today& today) {
    const AppSettings& settings = store().settings();
    const Customer* customer = store().customer(job.customerId);
    const Device* device = store().device(job.deviceId);
    const QString name = customer ? customer->name : ::tr("Unknown customer");
    const QString quoted = fmtMoney(job.quotedTotal(settings));  // a yes is to this
    const QString what = (device ? device->title() : ::tr("Device")) + " · " + quoted;
    const QColor ink = job.quoteExpired(settings, today.now) ? color::warnSoft : color::dim;
    const auto yes = [page = today.page, id = job.id] {
        return OutlinedButton{::tr("Customer said yes"), [page, id] { return approveQuoteFlow(page, id); }};
    };
    const View row =
        Column{{
                   oneLine(name, type::label),
                   oneLine(what, type::small.sized(12.5), color::dim),
                   Text{quoteAge(job, today.now), type::small.sized(12.5), ink},
                   Wrap{{callButton(today.page, job.customerId, true), when(job.awaitsAnswer(), yes)}, 8, 6}.pad(0, 4, 0, 0),
               },
               2};
    return cardRow(
               row, [page = today.page, id = job.id] { return openJob(page, id); }, name)
        .key(job.id);
}

}  // namespace

View waitingCard(const Today& today) {
    const QList<const Job*>& jobs = today.model.awaitingAnswer;
    const int due = today.model.dueOrLate;
    const View count = when(!jobs.isEmpty(), [&] {
        return Pill{QString::number(jobs.size()), stageColor(JobStatus::awaitingApproval)};
    });
    const View dueLine = Row{
        {Icon{"schedule", 18, due > 0 ? color::errorSoft : color::dim},
         Text{::tr("Due today or late: {n}", {{"n", due}}), type::small.sized(13.5)}.expand(), when(due > 0, [] {
             return Icon{"chevron_right", 20, color::dim};
         })}}.minHeight(28);
    return card({::tr("Waiting for an answer"), count},
                {
                    each(jobs.mid(0, shownJobs), [&](const Job* job) { return jobRow(*job, today); }),
                    when(jobs.isEmpty(), [] { return cardRow(dimText(::tr("No quotes waiting for an answer."))); }),
                    moreInJobs(jobs.size() - shownJobs, "approval"),
                    Divider{8}.pad(8, 0, 8, 0),
                    cardRow(dueLine, due > 0 ? Action([] { showJobs("schedule"); }) : Action(), ::tr("Due today")),
                });
}

}  // namespace ui
