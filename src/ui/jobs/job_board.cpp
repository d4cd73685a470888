#include "ui/jobs/job_board.h"

#include "models/format.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/row_of.h"
#include "ui/shared/tinted.h"

namespace ui {
namespace {

View card(QWidget* page, const Job& job) {
    const Device* device = store().device(job.deviceId);
    const Customer* customer = store().customer(job.customerId);
    const QString title = device ? device->title() : ::tr("Unknown device");
    const auto promised = [&] { return Pill{fmtDate(*job.promisedAt), job.isLate() ? color::error : color::dim}; };
    const auto detail = [](const QString& text) {
        return when(!text.isEmpty(), [&] { return oneLine(text, type::small, color::dim); });
    };
    const View texts =
        Column{{Wrap{{Text{job.number, type::label.bold()}, when(job.promisedAt.has_value(), promised)}, 8, 2, Spread::Between},
                oneLine(title), detail(customer ? customer->name : QString()), detail(job.technician)},
               2};
    return Draggable{Panel{.child = texts,
                           .padding = {12, 12, 12, 12},
                           .onTap = [page, id = job.id] { return openJob(page, id); },
                           .label = job.number + " · " + title},
                     job.id};
}

constexpr int narrowest = 186;  // all stages stand side by side in a window of 1280, beside the sidebar

View column(QWidget* page, JobStatus status, const QStringList& ids) {
    const QColor ink = stageColor(status);
    const Text name = oneLine(label(status), type::label.sized(12.5).semibold());  // the longest fits into the narrowest
    const View dot = Tinted{Spacer{}, ink, 4}.width(8).height(8);
    const View head = Row{{dot, View(name).expand(), dim(QString::number(ids.size()))}, 6};
    const auto row = rowOf(&AppStore::jobs, [page](const Job& job) { return card(page, job); });
    const View cards = ids.isEmpty()
                           ? View(Text{::tr("Drop a job here"), type::small, color::faint}.align(Qt::AlignCenter).expand())
                           : View(Scroll{lazyRows(ids, row, 100)}.expand());
    const auto accepts = [status](const QString& id) {
        const Job* job = store().job(id);
        return job && job->status != status;
    };
    const auto moveHere = [page, status](const QString& id) { return changeStatusFlow(page, id, status); };
    const View drop = DropArea{.child = Column{{head, cards}, 10}.pad(6), .onItem = moveHere, .accepts = accepts, .tint = ink};
    return Panel{drop, {6, 6, 6, 6}}.minWidth(qRound(narrowest * textScale())).expand().key(nameOf(status));
}

}  // namespace

View jobBoard(QWidget* page, const QList<const Job*>& shown) {
    QHash<JobStatus, QStringList> byStatus;
    for (const Job* job : shown) byStatus[job->status] << job->id;
    const auto columnOf = [&](JobStatus status) { return column(page, status, byStatus.value(status)); };
    const int height = qMax(360, page->window()->height() - (isWide(page) ? 240 : 300));
    // Each column scrolls by itself: without a height of their own they would build all their cards.
    return Scroll{View(Row{each(jobStages, columnOf), 8, Cross::Fill}).height(height), Qt::Horizontal}.height(height);
}

}  // namespace ui
