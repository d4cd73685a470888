#include "ui/jobs/job_schedule.h"

#include <climits>

#include "models/format.h"
#include "models/record_lists.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/row_of.h"
#include "ui/shared/tinted.h"
#include "util/joined.h"

namespace ui {
namespace {

struct Group {
    const char* title;
    QColor ink;
    std::optional<int> until;                 ///< the promise is for a day earlier than so many from today
    bool isReady = false;                     ///< the promise was kept
};
const Group groups[] = {{TL_TEXT("Overdue"), color::error, 0},         {TL_TEXT("Today"), color::warn, 1},
                        {TL_TEXT("This week"), color::accentSoft, 7},  {TL_TEXT("Later"), color::dim, INT_MAX},
                        {TL_TEXT("No date promised"), color::dim, {}}, {TL_TEXT("Ready to collect"), color::good, {}, true}};

/// A line of the schedule: the head of a group, or a job.
struct Line {
    const Group* group = nullptr;
    qsizetype jobs = 0;
    QString jobId = {};
};

View head(const Line& line) {
    return Row{{Tinted{Spacer{}, line.group->ink, 4}.width(8).height(8), Text{::tr(line.group->title), type::section.bold()},
                dim(QString::number(line.jobs))}}
        .pad(2, 12, 0, 2)
        .key(line.group->title);
}

View row(QWidget* page, const Job& job) {
    const Device* device = store().device(job.deviceId);
    const Customer* customer = store().customer(job.customerId);
    const QString title = job.number + "  ·  " + (device ? device->title() : QString());
    const QString people = joined({customer ? customer->name : QString(), job.technician});
    return Panel{
        .child =
            Row{{oneLine(job.promisedAt ? fmtDate(*job.promisedAt) : "–", type::label,
                         job.isLate() ? color::error : color::text)
                     .width(qRound(84 * textScale())),
                 Column{{Text{title, type::label.bold(), color::text, 2}, oneLine(people, type::small, color::dim)}, 2}.expand(),
                 Pill{label(job.status), stageColor(job.status), stageTextColor(job.status)}},
                14},
        .padding = {16, 12, 16, 12},
        .onTap = [page, id = job.id] { return openJob(page, id); },
        .label = title};
}

bool belongs(const Job& job, const Group& group, DateTime today) {
    const bool isReady = job.status == JobStatus::ready;
    if (isReady || group.isReady) return isReady && group.isReady;
    return group.until ? job.promisedAt && daysBetween(today, *job.promisedAt) < *group.until : !job.promisedAt;
}

}  // namespace

View jobSchedule(QWidget* page, const QList<const Job*>& shown) {
    if (shown.isEmpty()) return EmptyState{"event", ::tr("Nothing here"), ::tr("There are no open jobs to show.")};

    const QList<const Job*> jobs = sortedBy(shown, [](const Job& job) {
        return std::pair(job.status == JobStatus::ready, job.promisedAt.value_or(DateTime::local(9999)));
    });
    const DateTime now = DateTime::now();
    QList<Line> lines;
    auto next = jobs.cbegin();
    for (const Group& group : groups) {
        const auto end = std::find_if(next, jobs.cend(), [&](const Job* job) { return !belongs(*job, group, now); });
        if (end != next) lines << Line{&group, end - next};
        for (; next != end; ++next) lines << Line{.jobId = (*next)->id};
    }
    const auto jobRow = rowOf(&AppStore::jobs, [page](const Job& job) { return row(page, job); });
    return lazyRows(lines, [jobRow](const Line& line) { return line.group ? head(line) : jobRow(line.jobId); });
}

}  // namespace ui
