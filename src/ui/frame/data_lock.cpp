#include "ui/frame/data_lock.h"

#include <QFileInfo>

#include "store/folders.h"
#include "models/format.h"
#include "ui/frame/destinations.h"
#include "ui/shared/tinted.h"

namespace ui {

static QString lockMessage() {
    if (store().changedElsewhere())
        return tr(
            "The data was changed on another computer. Reload to carry on; what was not saved here is kept in a backup "
            "file.");
    const LockHolder holder = *store().lockHolder();
    return tr(
        "Open on {device} since {time}. Nothing can be changed here.",
        {{"device", holder.device.isEmpty() ? tr("another computer") : holder.device}, {"time", fmtDateTime(holder.since)}});
}

View DataLockBanner::build() {
    if (!store().savingStopped()) return {};
    const View wayOut = store().changedElsewhere() ? TextButton{tr("Reload"), [this] { reload(); }}
                                                   : TextButton{tr("Work here instead"), [] { return store().takeOver(); }};
    const bool beside = window()->width() >= 600;  // else the message would be squeezed
    const View message = Row{{Icon{"lock_clock", 20, color::error}, Text{lockMessage(), type::body.sized(13.5)}.expand(),
                              when(beside, [&] { return wayOut; })},
                             10};
    const View below = when(!beside, [&] { return View(wayOut).align(Qt::AlignRight); });
    return Tinted{Column{{message, below}, 0}.pad(16, 8, 8, 8), faded(color::error, 0.18)};
}

Flow DataLockBanner::reload() {
    const Alive here(this);
    // When what is not saved cannot be kept, this throws and nothing is reloaded.
    const QString kept = co_await store().reload(backupsFolder());
    if (here && !kept.isEmpty())
        snack(this, tr("What was not saved here is kept in {file}.", {{"file", QFileInfo(kept).fileName()}}));
}

View PageArea::build() {
    const Destination page = currentDestination();
    takeFocus(page);
    const bool blocked = store().savingStopped();
    return Column{{
                      part<DataLockBanner>(),
                      Stack{{
                                destinationPage(page).key(QString::number(int(page))).enabled(!blocked),
                                when(blocked, [] { return Tinted{{}, faded(color::background, 0.45)}; }),
                            }}
                          .expand(),
                  },
                  0};
}

/// The keys belong to a new page, and to whatever page there is when nothing else has them.
void PageArea::takeFocus(Destination page) {
    const bool isNew = std::exchange(m_page, page) != page;
    const QWidget* focus = window()->focusWidget();
    if (!focus || focus->isAncestorOf(this) || (isNew && isAncestorOf(focus))) setFocus();
}

}  // namespace ui
