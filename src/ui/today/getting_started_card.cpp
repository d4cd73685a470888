/*
 * Shows the steps for setting up the shop as a card and leads to the place where each can be done.
 * gettingStartedCard asks whether the card is wanted at all, then makes one row per step; a tap on
 * an open step runs takeStep, which switches the shell's destination or awaits the matching flow.
 * Whether a step is done comes from outside with the list, so nothing here marks one as done.
 * Hiding the card is kept in the settings.
 */
#include "insights/today_prefs.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/sample_data.h"
#include "ui/today/cards.h"

namespace ui {
namespace {

/// The last job that was really checked in, to print something of; empty: none.
QString newestOwnJob() {
    // A set, because it is asked once for each job in the loop below.
    const QSet<QString> samples(store().settings().demoIds.begin(), store().settings().demoIds.end());
    const Job* newest = nullptr;
    // One pass for the latest createdAt, whatever the order of the jobs. The comparison is strict,
    // so of two jobs with the same moment the first one found stays.
    for (const Job& job : store().jobs())
        if (!samples.contains(job.id) && (!newest || job.createdAt > newest->createdAt)) newest = &job;
    return newest ? newest->id : QString();
}

// A coroutine for all steps, though two of the ways only set a destination and end without waiting
// for anything.
Task<> takeStep(Caller page, StartStep step) {
    switch (step) {
        case StartStep::shop:
            shellGoTo().set(Destination::settings);
            break;
        case StartStep::device:
            co_await startNewJob(page);
            break;
        case StartStep::printed:
            // With nothing but sample jobs, or none, there is no job to open, so the list of jobs
            // is shown instead.
            if (const QString job = newestOwnJob(); !job.isEmpty())
                co_await openJob(page, job);
            else
                shellGoTo().set(Destination::jobs);
            break;
        case StartStep::backup:
            co_await backupNow(page);
            break;
        case StartStep::customers:
            co_await importCustomers(page);
            break;
    }
}

View stepRow(const GettingStarted& step, QWidget* page) {
    const QString state = step.done ? ::tr("Done") : ::tr("Not done yet");
    const Type face = step.done ? type::label.struckOut() : type::label;
    const View row = Row{{
                             Icon{step.done ? "check_circle" : "radio_button_unchecked", 22, color::dim}.name(state),
                             Column{{Text{step.label, face, step.done ? color::dim : color::text},
                                     Text{step.hint, type::small.sized(12.5), color::dim}},
                                    2}
                                 .expand(),
                             when(!step.done,
                                  [] {
                                      return Icon{"chevron_right", 20, color::dim};
                                  }),
                         },
                         12};
    // Copies the step's value: the row's reference points into a list that is gone once
    // gettingStartedCard has returned, long before a tap.
    const auto take = [page, which = step.step] { return takeStep(page, which); };
    // A done step gets an empty action, in keeping with the missing arrow above. The key rests on
    // the step's number, so it stays the same when the label is translated or the step gets done.
    return cardRow(row, step.done ? Action() : Action(take), step.label).key("start-" + QString::number(int(step.step)));
}

void hide(QWidget* page) {
    // Only the setting changes here; the card itself is not touched.
    store().updateSettings([](AppSettings& settings) { settings.gettingStartedDismissed = true; });
    snack(page, ::tr("You can show it again under Settings › Your shop."));
}

}  // namespace

View gettingStartedCard(const Today& today) {
    // An empty view stands for no card.
    if (!gettingStartedVisible(store())) return {};
    QWidget* page = today.page;
    const QList<GettingStarted> steps = gettingStarted(store());
    const auto done = std::ranges::count_if(steps, &GettingStarted::done);
    const TextValues counts{{"done", qlonglong(done)}, {"total", qlonglong(steps.size())}};
    return card(
        {::tr("Get ready"), dimText(::tr("{done} of {total} done", counts)),
         IconButton{"close", ::tr("Hide"), [page] { hide(page); }, color::dim}},
        {each(steps, [&](const GettingStarted& step) { return stepRow(step, page); }), when(store().customers().isEmpty(), [&] {
             return cardButton(
                 ::tr("Or look around with sample data first"), [page] { addSamples(page); }, "science");
         })});
}

}  // namespace ui
