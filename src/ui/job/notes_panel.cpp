#include "ui/job/notes_panel.h"

#include "models/format.h"
#include "ui/job/job_actions.h"
#include "ui/kit/into.h"
#include "ui/shared/common.h"
#include "util/joined.h"

namespace ui {
namespace {

constexpr int shownAtFirst = 8;  // jobs collect many notes of the program's own

/// It can be brought back to its place; then nothing tells that it was gone.
void removeNote(Caller from, const QString& jobId, const NoteEntry& note, qsizetype shownAt) {
    const Job* job = store().job(jobId);
    const qsizetype alike = job ? job->notes.count(note) : 0;
    if (alike == 0) return;
    const std::optional<NoteEntry> line = store().removeNote(jobId, note);
    const auto isMissing = [=](const Job& now) { return now.notes.count(note) < alike; };
    offerUndo(from, jobId, ::tr("Note deleted"), isMissing, [=] {
        store().editJob(jobId, [&](Job& stored) {
            if (line) stored.notes.removeOne(*line);
            stored.notes.insert(qMin(shownAt, stored.notes.size()), note);
        });
    });
}

View noteCard(QWidget* panel, const Job& job, const NoteEntry& note, qsizetype place) {
    const auto [icon, ink] = note.system     ? std::pair("bolt", color::dim)
                             : note.internal ? std::pair("lock", color::gold)
                                             : std::pair("visibility", color::good);
    const QString reader = note.system ? QString() : note.internal ? ::tr("internal") : ::tr("on report");
    const QString origin = joined({fmtDateTime(note.at), note.author, reader});
    const bool mayRemove = !note.system && (store().isOwnNote(job, note) || store().mayRemoveFrom(job));
    const auto remove = [=, jobId = job.id] { removeNote(panel, jobId, note, place); };
    return Panel{.child = Row{{Icon{icon, 18, ink}.pad(0, 1, 0, 0),
                               Column{{selectable(note.text, type::body, note.system ? color::dim : color::text),
                                       Text{origin, type::small.sized(11.5), color::dim}},
                                      2}
                                   .expand(),
                               when(mayRemove,
                                    [&] {
                                        return IconButton{"close", ::tr("Delete note"), remove, color::dim};
                                    })},
                              10,
                              Cross::Start},
                 .padding = {14, 10, note.system ? 14 : 6, 10}}
        .key(note.at.toIso() + note.text);
}

}  // namespace

void NotesPanel::add() {
    if (m_draft->isBlank()) return m_draft->focus();
    store().addNote(m_jobId, m_draft->trimmed(), m_internal);
    m_draft->clear();
    m_internal = true;
    rebuild();
}

View NotesPanel::build() {
    const Job* job = store().job(m_jobId);
    if (!job) return {};
    const auto turn = [this] {
        m_internal = !m_internal;
        m_draft->focus();  // what is internal must not go on in a text that the customer gets
        rebuild();
    };
    const auto showAll = into(this, m_showsAll, true);
    const qsizetype all = job->notes.size(), shown = m_showsAll ? all : qMin<qsizetype>(all, shownAtFirst);
    Views timeline;
    for (qsizetype i = all - 1; i >= all - shown; --i) timeline.push_back(noteCard(this, *job, job->notes[i], i));

    return Panel{Column{
        {
            SectionTitle{tr("Notes")},
            Field{.value = m_draft,
                  .label = {},
                  .hint = tr("What did you find, try, order or tell the customer?"),
                  .lines = 2,
                  .maxLines = 4},
            Wrap{{Chip{m_internal ? tr("Internal only") : tr("Show on customer report"), !m_internal, turn,
                       m_internal ? "lock" : "visibility"},
                  OutlinedButton{tr("Add note"), [this] { add(); }, "send"}},
                 8,
                 8,
                 Spread::Between},
            Text{tr("Timeline"), type::section}.pad(0, 6, 0, 2),
            std::move(timeline),
            when(shown < all, [&] { return TextButton{trn(double(all - shown), "Show 1 more", "Show {n} more"), showAll}; }),
        },
        10}};
}

}  // namespace ui
