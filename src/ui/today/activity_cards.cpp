#include "models/format.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/staff_lock.h"
#include "ui/today/cards.h"
#include "util/joined.h"

namespace ui {

// ---- devices that customers announced themselves -----------------------------------------------

namespace {

Task<> makeJob(Caller page, QString checkInId) {
    QString jobId;
    try {
        jobId = store().confirmSelfCheckIn(checkInId).id;
    } catch (const std::invalid_argument&) {  // somebody was faster, and the row is going
        const SelfCheckIn* handled = store().selfCheckIns().find(checkInId);
        jobId = handled ? handled->jobId : QString();
    }
    if (store().job(jobId)) co_await openJob(page, jobId);
}

View checkInRow(const SelfCheckIn& checkIn, QWidget* page, bool narrow) {
    const QString day = sameDay(checkIn.at, DateTime::now()) ? QString() : fmtDate(checkIn.at);
    const auto dismiss = [id = checkIn.id] { store().dismissSelfCheckIn(id); };
    const View texts = Column{{Text{joined({checkIn.name, (checkIn.brand + ' ' + checkIn.model).trimmed()}), type::label},
                               dim(joined({day, fmtTime(checkIn.at), checkIn.phone, checkIn.problem}), 2)},
                              2};
    const View buttons = Row{{IconButton{"close", ::tr("Dismiss"), dismiss, color::dim},
                              Button{::tr("Create the job"), [page, id = checkIn.id] { return makeJob(page, id); }}},
                             4};
    const View row =
        narrow ? View(Column{{texts, View(buttons).align(Qt::AlignRight)}}) : View(Row{{View(texts).expand(), buttons}, 12});
    return cardRow(row).key(checkIn.id);
}

}  // namespace

View selfCheckInCard(const Today& today, int width) {
    QList<const SelfCheckIn*> waiting = store().waitingSelfCheckIns();
    if (waiting.isEmpty()) return {};
    std::ranges::reverse(waiting);  // who stands there now comes first
    const auto row = [&](const SelfCheckIn* checkIn) { return checkInRow(*checkIn, today.page, width < 460); };
    return card({::tr("Checked in at the counter"), Pill{QString::number(waiting.size()), color::warn}}, {each(waiting, row)});
}

// ---- what happened last --------------------------------------------------------------------------

View activityCard(const Today& today) {
    const auto row = [&](const ActivityEntry* entry) {
        return cardRow(Row{{avatar(entry->user), Text{entry->text, type::small.sized(13.5), color::text, 2}.expand(),
                            oneLine(relativeTime(entry->at, today.now), type::small.sized(12), color::dim)},
                           12});
    };
    const View log = when(store().isOwner(), [&] {
        return cardButton(::tr("Open the activity log"), [page = today.page] { return showActivityLog(page); });
    });
    const auto& entries = today.model.activity;
    return card(
        {::tr("Recent activity"), {}, log},
        {each(entries, row), when(entries.isEmpty(), [] { return cardRow(dimText(::tr("Nothing has happened yet."))); })});
}

}  // namespace ui
