#include "models/format.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/today/cards.h"
#include "util/joined.h"

namespace ui {
namespace {

constexpr int shownJobs = 5;

// ---- the next thing to do with a job -------------------------------------------------------------

void take(QWidget* page, const QString& jobId) {
    const Job* job = store().job(jobId);
    if (!job) return;
    if (job->technician.trimmed().isEmpty()) return store().takeJob(jobId);
    snack(page, ::tr("{name} has taken this job already.", {{"name", job->technician}}));
}

View actionButton(const BenchJob& entry, QWidget* page) {
    const QString id = entry.job->id;
    switch (entry.action) {
        case BenchAction::take:
            if (store().actor().trimmed().isEmpty()) break;  // nobody to give it to
            return OutlinedButton{::tr("Take it"), [page, id] { take(page, id); }};
        case BenchAction::sendQuote:
            return OutlinedButton{::tr("Send quote"), [page, id] { return sendQuoteFlow(page, id); }};
        case BenchAction::markReady:
            return OutlinedButton{::tr("Mark ready"), [page, id] { return changeStatusFlow(page, id, JobStatus::ready); }};
        case BenchAction::open:
            break;
    }
    return OutlinedButton{::tr("Open"), [page, id] { return openJob(page, id); }};
}

// ---- how a job on a bench looks ------------------------------------------------------------------

/// How far it has come, in four steps.
View steps(const BenchJob& entry, int length) {
    constexpr int count = 4, gap = 3;
    const QColor ink = stageColor(entry.job->status);
    const auto paint = [ink, done = entry.step](QPainter& painter, QSizeF size) {
        const double each = (size.width() - (count - 1) * gap) / count;
        for (int i = 0; i < count; ++i)
            drawSurface(painter, {i * (each + gap), 0, each, size.height()}, 2, i < done ? ink : argb(0x1FFFFFFF));
    };
    return Canvas{{length, 4}, paint, QString::number(entry.step) + ink.name()}.height(4);
}

QString promiseOf(const Job& job, DateTime now) {
    if (!job.promisedAt) return {};
    return sameDay(*job.promisedAt, now) ? ::tr("Promised {time}", {{"time", fmtTime(*job.promisedAt)}})
                                         : ::tr("Promised {date}", {{"date", fmtDate(*job.promisedAt)}});
}

QString whatOf(const BenchJob& entry) { return joined({entry.device, entry.title.section('\n', 0, 0)}); }

/// A job that waits for its turn, with the action at its end.
View queueRow(const BenchJob& entry, const Today& today) {
    const Job& job = *entry.job;
    const bool late = job.isLate(today.now);
    const View texts =
        Column{{oneLine(entry.device, type::label),
                when(!entry.title.isEmpty(), [&] { return oneLine(entry.title.section('\n', 0, 0), type::small); }),
                when(bool(job.promisedAt),
                     [&] { return oneLine(promiseOf(job, today.now), type::small, late ? color::errorSoft : color::dim); })},
               2};
    const View row = Row{{View(texts).expand(), actionButton(entry, today.page)}, 12};
    return cardRow(
               row, [page = today.page, id = job.id] { return openJob(page, id); }, whatOf(entry))
        .key(job.id);
}

Views queue(const QList<BenchJob>& jobs, const Today& today, const QString& moreFilter) {
    return {each(jobs.mid(0, shownJobs), [&](const BenchJob& entry) { return queueRow(entry, today); }),
            moreInJobs(jobs.size() - shownJobs, moreFilter)};
}

}  // namespace

// ---- the cards -------------------------------------------------------------------------------------

View benchesCard(const Today& today) {
    const auto row = [&](const BenchJob& entry) {
        const QString person = entry.job->technician.trimmed();
        const View texts = Column{{oneLine(person, type::label), oneLine(whatOf(entry), type::small, color::dim)}, 2};
        const View progress = steps(entry, 56).width(56).tooltip(label(entry.job->status));
        return cardRow(
                   Row{{avatar(person), View(texts).expand(), progress}, 12},
                   [page = today.page, id = entry.job->id] { return openJob(page, id); }, person)
            .key(person);
    };
    int onTheGo = 0;
    for (const Stage& stage : today.model.stages)
        if (stage.status != JobStatus::ready) onTheGo += stage.count;
    const View total = when(onTheGo > 0, [&] { return dimText(::trn(onTheGo, "1 job on the go", "{n} jobs on the go")); });
    const auto& benches = today.model.benches;
    return card(
        {::tr("On the benches"), total},
        {each(benches, row), when(benches.isEmpty(), [] { return cardRow(dimText(::tr("Nobody has taken a job yet."))); })});
}

View myBenchCard(const Today& today) {
    const QString title = ::tr("My bench");
    QWidget* page = today.page;
    if (!today.model.myBench) {
        if (!today.model.unassigned.isEmpty())
            return card({title}, {cardRow(dimText(::tr("Your bench is free. Take a job that nobody is on yet.")))});
        const View next = OutlinedButton{::tr("Check in a device"), [page] { return startNewJob(page); }, "add"};
        return card({title}, {cardRow(dimText(::tr("Your bench is free."))), View(next).pad(8, 4, 8, 4)});
    }
    const BenchJob& mine = *today.model.myBench;
    const Job& job = *mine.job;
    const QColor ink = job.isLate(today.now) ? color::errorSoft : color::dim;
    Views facts{Pill{label(job.status), stageColor(job.status), stageTextColor(job.status)}, dim(job.number),
                Text{promiseOf(job, today.now), type::small, ink}};
    Views work{Text{mine.device, type::title, color::text, 2}, Text{mine.title, type::body, color::text, 3},
               Wrap{std::move(facts), 12, 4}, steps(mine, 120).pad(0, 8, 0, 6), Row{{actionButton(mine, page)}}};
    const auto open = [page, id = job.id] { return openJob(page, id); };
    return card({title}, {cardRow(Column{std::move(work)}, open, whatOf(mine)).key(job.id)});
}

View myQueueCard(const Today& today) {
    QList<BenchJob> waiting = today.model.myQueue;
    if (const auto& bench = today.model.myBench) waiting.removeIf([&](const BenchJob& entry) { return entry.job == bench->job; });
    if (waiting.isEmpty()) return card({::tr("My queue")}, {cardRow(dimText(::tr("Nothing else is waiting for you.")))});
    return card({::tr("My queue"), Pill{QString::number(waiting.size()), color::accentSoft}}, queue(waiting, today, "mine"));
}

View unassignedCard(const Today& today) {
    const QList<BenchJob>& jobs = today.model.unassigned;
    if (jobs.isEmpty())
        return card({::tr("Nobody on it yet")}, {cardRow(dimText(::tr("No job waits for somebody to take it.")))});
    return card({::tr("Nobody on it yet"), Pill{QString::number(jobs.size()), color::warnSoft}}, queue(jobs, today, "onthego"));
}

}  // namespace ui
