#include "ui/frame/data_lock.h"

#include <QDir>

#include "l10n/sentence.h"
#include "link/not_saved.h"
#include "models/format.h"
#include "ui/shared/destinations.h"
#include "ui/shared/tinted.h"
#include "ui/shared/ui_prefs.h"
#include "util/worker.h"

namespace ui {

namespace {

QString lockMessage() {
    if (store().changedElsewhere())
        return tr(
            "The data was changed on another computer. Reload to carry on; what was not saved here is kept in a backup "
            "file.");
    const LockHolder holder = *store().lockHolder();
    return tr(
        "Open on {device} since {time}. Nothing can be changed here.",
        {{"device", holder.pc.isEmpty() ? tr("another computer") : holder.pc}, {"time", fmtDateTime(holder.since)}});
}

QString saveMessage() {
    return store().dataInUse()
               ? tr("Your changes are not saved yet: another program has the data file open, such as a virus scanner.")
               : tr("Your changes could not be saved. Check that the disk is not full and the data folder is still there.");
}

}  // namespace

Flow DataBanner::findKept() {
    QStringList files = co_await onWorker(backupsOfUnsaved);  // as the program ended, and nobody was there to be told
    files.removeIf([read = uiPrefs().readOfCopy()](const QString& file) { return file <= read; });
    m_kept = files + m_kept;
    m_kept.removeDuplicates();
    rebuild();
}

void DataBanner::closeKept() {
    uiPrefs().setReadOfCopy(*std::ranges::max_element(m_kept));
    m_kept.clear();
    rebuild();
}

Flow DataBanner::findHeld() {
    m_held = co_await onWorker(HeldSave::aside);
    rebuild();
    for (const HeldSave& held : QList(m_held)) {
        const auto notSaved = co_await NotSaved::read(held, store().data());
        if (m_held.contains(held)) m_lost << notSaved->names();
    }
    rebuild();
}

Flow DataBanner::bringBack() {
    for (const HeldSave& held : QList(m_held)) {
        const auto notSaved = co_await NotSaved::read(held, store().data());
        notSaved->bringInto(store());
        if (!co_await store().flush()) co_return;  // it can be done once more
    }
    closeHeld();
    snack(this, tr("What had not been saved was brought back"));
}

Flow DataBanner::closeHeld() {
    m_lost.clear();
    const QList<HeldSave> held = std::exchange(m_held, {});
    rebuild();
    co_await onWorker([held] { std::ranges::for_each(held, &HeldSave::settle); });
}

QString DataBanner::heldMessage() const {
    QStringList files;
    for (const HeldSave& held : m_held) files << QFileInfo(held.path()).fileName();
    const QString file = files.join(", ");
    if (m_lost.isEmpty()) return tr("What was not saved here is kept in {file}.", {{"file", file}});
    constexpr int most = 6;
    QStringList names = m_lost.first(std::min<qsizetype>(m_lost.size(), most));
    if (const int more = int(m_lost.size()) - most; more > 0) names << inSentence(trn(more, "1 more", "{n} more"));
    return tr("This was not saved when the program ended: {names}. It is kept in {file}.",
              {{"names", names.join(", ")}, {"file", file}});
}

View DataBanner::build() {
    Navigator::of(this).keepInSight(this);
    for (const QString& file : store().takeKept()) m_kept << QFileInfo(file).fileName();
    if (const QString copy = store().takeLaterCopy(); !copy.isEmpty()) m_laterCopy = copy;
    Views strips;
    if (store().changedElsewhere())
        strips.push_back(strip("lock_clock", lockMessage(), tr("Reload"), [] { return store().reload(); }));
    else if (store().readOnly())
        strips.push_back(strip("lock_clock", lockMessage(), tr("Work here instead"), [] { return store().takeOver(); }));
    else if (store().saveFailed() && store().hasUnsaved())
        strips.push_back(strip("warning", saveMessage(), tr("Try again"), [] { return store().flush(); }));
    if (!m_kept.isEmpty())
        strips.push_back(strip("save", tr("What was not saved here is kept in {file}.", {{"file", m_kept.join(", ")}}),
                               tr("Close"), [this] { closeKept(); }));
    if (!m_held.isEmpty())
        strips.push_back(strip(
            "save", heldMessage(), tr("Close"), [this] { closeHeld(); },
            TextButton{tr("Bring them back"), [this] { return bringBack(); }}));
    if (!m_laterCopy.isEmpty())
        strips.push_back(
            strip("save",
                  tr("This data is from a later version of Tinkerloft. What this version does not know is kept in {file}.",
                     {{"file", QDir::toNativeSeparators(m_laterCopy)}}),
                  tr("Close"), [this] { m_laterCopy.clear(), rebuild(); }));
    return Column{std::move(strips), 0};
}

/// The way out is nothing for somebody who isn't signed in.
View DataBanner::strip(const QString& icon, const QString& message, const QString& label, Action action, View other) {
    const bool beside = window()->width() >= 600;  // else the message would be squeezed
    const auto wayOut = [&] {
        return when(!store().locked(), [&] { return Row{{std::move(other), TextButton{label, action}}, 0}; });
    };
    const View line =
        Row{{Icon{icon, 20, color::error}, Text{message, type::body.sized(13.5)}.expand(), when(beside, wayOut)}, 10};
    const View below = when(!beside, [&] { return View(wayOut()).align(Qt::AlignRight); });
    return Tinted{Column{{line, below}, 0}.pad(16, 8, 8, 8), faded(color::error, 0.18)};
}

View PageArea::build() {
    const Destination page = currentDestination();
    takeFocus(page);
    const bool blocked = store().savingStopped();
    return Stack{{
        destinationPage(page).key(QString::number(int(page))).enabled(!blocked),
        when(blocked,
             [] {
                 return Tinted{{}, faded(color::background, 0.45)};
             }),
    }};
}

/// The keys belong to a new page, and to whatever page there is when nothing else has them.
void PageArea::takeFocus(Destination page) {
    const bool isNew = std::exchange(m_page, page) != page;
    if (isNew) Navigator::of(this).endOffer(window());
    const QWidget* focus = window()->focusWidget();
    if (!focus || focus->isAncestorOf(this) || (isNew && isAncestorOf(focus))) setFocus();
}

}  // namespace ui
