/*
 * Builds the card with the day's list: a progress line, then a row per entry, and a dialog that
 * adds a note. checklistCard takes the entries from the model, lets withoutMany thin out the jobs,
 * measures one width for the time column over what is left and hands it to itemRow, so that the
 * texts line up. Progress counts the full list, not the thinned one. Entries point at their
 * records and do not own them, so actions that run on a later click copy the id or the whole note.
 */
#include <QFontMetrics>

#include "models/format.h"
#include "ui/kit/calendar.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/record_form.h"
#include "ui/today/cards.h"

namespace ui {
namespace {

// ---- a new note -----------------------------------------------------------------------------------

class AddNoteDialog : public Screen {
protected:
    View build() override {
        return DialogFrame{tr("Add to today"),
                           Column{{Field{.value = &m_text, .label = tr("What needs doing?"), .autofocus = true},
                                   OutlinedButton{fmtTime(at()), [this] { return changeTime(); }, "schedule"}},
                                  12},
                           {TextButton{tr("Cancel"), [this] { close(); }}, Button{tr("Save"), [this] { save(); }}},
                           420};
    }

private:
    // Worked out anew on each call: a dialog opened before midnight and saved after it puts the
    // note on the new day.
    DateTime at() const { return momentOf(dayOf(DateTime::now()), m_time); }
    Task<> changeTime() {
        const auto picked =
            co_await pickTime(this, {.title = tr("Time"), .initial = m_time, .earliest = timeOf(DateTime::now())});
        // No answer leaves m_time and the text on the button as they were.
        if (!picked) co_return;
        m_time = *picked;
        m_text.focus();  // where an Enter saves; beside the time it would ask for that again
        rebuild();
    }
    void save() {
        // Blank text stores nothing, yet the dialog still closes.
        if (!m_text.isBlank()) store().addTodayNote(m_text.trimmed(), at());
        close();
    }

    TextValue m_text;
    // The next full hour: 14:20 gives 15:00. From 23:00 on the sum would be 24, which is no hour
    // for a QTime, so it stays at 23.
    QTime m_time{qMin(DateTime::now().hour() + 1, 23), 0};
};

// Takes the note by value: the coroutine waits for an answer and needs the text and the id for as
// long as that takes.
Task<> removeNote(Caller from, TodayNote note) {
    const Question question{
        .title = ::tr("Remove this note?"), .message = note.text, .confirmLabel = ::tr("Remove"), .destructive = true};
    if (co_await confirm(from, question)) store().removeTodayNote(note.id);
}

// ---- the list ---------------------------------------------------------------------------------------

/// Notes are ticked off here; all else is done where it happens.
View marks(const CheckItem& item, QWidget* page) {
    const QString icon = item.done ? "check_circle" : "radio_button_unchecked";
    const QColor ink = item.done ? color::goodSoft : color::dim;
    const auto* note = std::get_if<const TodayNote*>(&item.source);
    if (!note) return Icon{icon, 22, ink}.pad(9, 9, 9, 9);
    const auto toggle = [id = (*note)->id] { store().toggleTodayNote(id); };
    return Row{{IconButton{"close", ::tr("Remove"), [page, note = **note] { return removeNote(page, note); }, color::dim},
                IconButton{icon, item.done ? ::tr("Not done") : ::tr("Done"), toggle, ink}},
               0};
}

QString keyOf(const CheckItem& item) {
    // With the title in the key, two entries of one record still differ as long as their titles
    // do.
    return std::visit([](const auto* record) { return record->id; }, item.source) + item.title;
}

/// An earlier day's is still to be done.
QString whenOf(const CheckItem& item, DateTime now) { return item.at < now.startOfDay() ? shortDay(item.at) : fmtTime(item.at); }

/// In a full shop the promises would bury all else: only the next ones stay, the others are in Jobs.
QList<CheckItem> withoutMany(QList<CheckItem> items) {
    constexpr qsizetype mostJobs = 5;
    const auto isJob = [](const CheckItem& item) { return std::holds_alternative<const Job*>(item.source); };
    qsizetype toDo = mostJobs;
    // Open jobs come first, done ones share the places they leave. With 3 open and 4 done this
    // starts at 2, so two done jobs stay. With 7 open it starts at -2: five open ones stay and no
    // done one.
    qsizetype done = mostJobs - std::ranges::count_if(items, [&](const CheckItem& item) { return isJob(item) && !item.done; });
    // The decrement comes after the comparison, so a counter of 5 lets five jobs pass. isJob is
    // asked first, so notes and other entries use up no place. The order of the list decides which
    // jobs stay.
    items.removeIf([&](const CheckItem& item) { return isJob(item) && (item.done ? done : toDo)-- <= 0; });
    return items;
}

View itemRow(const CheckItem& item, DateTime now, QWidget* page, int timeWidth) {
    const bool isNote = std::holds_alternative<const TodayNote*>(item.source);
    const QString about = isNote && !item.subtitle.isEmpty() ? initialsOf(item.subtitle) : item.subtitle;
    const Type face = type::body.medium();
    const int lines = isNote ? 0 : 2;  // a note stands nowhere else
    const View texts = Column{{Text{item.title, item.done ? face.struckOut() : face, item.done ? color::dim : color::text, lines},
                               when(!about.isEmpty(), [&] { return oneLine(about, type::small.sized(12.5), color::dim); })},
                              2};
    const View row = Row{{oneLine(whenOf(item, now), type::small.sized(12.5), color::dim).width(timeWidth), View(texts).expand(),
                          marks(item, page)}};
    const auto* job = std::get_if<const Job*>(&item.source);
    // Only a job can be opened from its row; other entries get an empty action.
    const Action open = job ? Action([page, id = (*job)->id] { return openJob(page, id); }) : Action();
    return cardRow(row, open, item.title).key(keyOf(item));
}

}  // namespace

View checklistCard(const Today& today) {
    const QList<CheckItem>& items = today.model.dayList;
    const QList<CheckItem> shown = withoutMany(items);
    const auto done = std::ranges::count_if(items, &CheckItem::done);
    int timeWidth = 40;
    // Has to be the font itemRow gives the time, or the measured width would not fit the text. The
    // column is at least 40 wide, else the widest text plus 4.
    const QFontMetrics metrics(fontOf(type::small.sized(12.5)));
    for (const CheckItem& item : shown) timeWidth = qMax(timeWidth, metrics.horizontalAdvance(whenOf(item, today.now)) + 4);

    const View add = cardButton(
                         ::tr("Add"), [page = today.page] { return showDialog<AddNoteDialog>(page); }, "add")
                         .key("today-add-note");
    // Must return before the progress bar, which divides by the number of entries.
    if (items.isEmpty()) return card({::tr("Today"), {}, add}, {cardRow(dimText(::tr("Nothing planned for today")))});
    const TextValues counts{{"done", qlonglong(done)}, {"total", qlonglong(items.size())}};
    const View progress = Row{{dimText(::tr("{done} of {total} done", counts)),
                               ProgressBar{double(done) / double(items.size()), 6, color::goodSoft}.expand()},
                              12};
    return card(
        {::tr("Today"), {}, add},
        {cardRow(progress), each(shown, [&](const CheckItem& item) { return itemRow(item, today.now, today.page, timeWidth); }),
         moreInJobs(items.size() - shown.size(), "schedule")});
}

}  // namespace ui
