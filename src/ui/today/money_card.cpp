/*
 * Draws the card with a curve of the last days, either money or repairs, against the same days a
 * week earlier, and below it the month's goal. moneyCard picks the two series and passes one
 * formatter for values and one for days to the chart, so that figures and chart read alike. The
 * choice of series is not kept here: it comes in as an argument, and a change goes out through
 * onChanged. The goal lives in the store's settings, where goalLine reads it and GoalDialog writes
 * it; 0 means there is none.
 */
#include <numeric>

#include "models/format.h"
#include "ui/shared/common.h"
#include "ui/shared/record_form.h"
#include "ui/shared/tinted.h"
#include "ui/today/area_chart.h"
#include "ui/today/cards.h"

namespace ui {
namespace {

// The length follows from the type, but the titles and the legend say 14 in words and the middle
// label is fixed at index 7. These must change along with it.
constexpr int shownDays = int(std::tuple_size_v<DayValues>);

QList<double> listOf(const DayValues& values) { return {values.begin(), values.end()}; }

View legendEntry(View mark, const QString& text) {
    return Row{{std::move(mark), Text{text, type::small.sized(12), color::dim}}, 6};
}

// ---- the month's goal -----------------------------------------------------------------------------

class GoalDialog : public Screen {
public:
    GoalDialog() {
        if (const double goal = store().settings().monthlyGoal; goal > 0) m_goal.setText(fmtNum(goal));
        // Read back from the field, so that it also fits when no goal is set: both texts are then
        // empty, and Save closes without writing.
        m_before = m_goal.text();
    }

protected:
    View build() override {
        // An untouched text may show less than the stored number.
        const auto saveTyped = [this] { m_goal.text() == m_before ? close() : save(parseNum(m_goal.text())); };
        const TextValues currency{{"currency", store().settings().currency}};
        return DialogFrame{tr("Monthly goal"),
                           Field{.value = &m_goal,
                                 .label = tr("Revenue goal per month ({currency})", currency),
                                 .input = Input::Number,
                                 .onChanged = [this](const QString& typed) { m_goal.setText(QString(typed).remove('-')); },
                                 .maxLength = 15,
                                 .autofocus = true},
                           {when(store().settings().monthlyGoal > 0,
                                 [&] {
                                     return TextButton{tr("Remove goal"), [this] { save(0); }};
                                 }),
                            TextButton{tr("Cancel"), [this] { close(); }}, Button{tr("Save"), saveTyped}},
                           360};
    }

private:
    void save(double goal) {
        // Nothing below zero is stored. A 0, as from the button that removes the goal, makes
        // goalLine invite to set one again.
        store().updateSettings([&](AppSettings& settings) { settings.monthlyGoal = qMax(0.0, goal); });
        close();
    }

    TextValue m_goal;
    QString m_before;
};

View goalLine(const Today& today) {
    const double goal = store().settings().monthlyGoal;
    const auto button = [&](const QString& label) {
        // Only the owner gets the button; others still see the texts and the bar.
        return when(store().isOwner(),
                    [&] { return cardButton(label, [page = today.page] { return showDialog<GoalDialog>(page); }); });
    };
    // Also keeps the division below from meeting a zero.
    if (goal <= 0)
        return Row{
            {dimText(::tr("Set a revenue goal for the month and watch the bar fill up.")).expand(), button(::tr("Set a goal"))}};

    const DateTime::Parts day = today.now.parts();
    const double revenue = store().revenueSince(DateTime::local(day.year, day.month));
    // Kept within 0 and 1 for the bar and the percentage. Revenue of 750 with a goal of 3000 gives
    // 0.25 and 25%; 3600 stays at 100%, and a negative sum gives 0. The amount in the text is not
    // limited.
    const double progress = qBound(0.0, revenue / goal, 1.0);
    const TextValues share{{"pct", qRound(progress * 100)}, {"goal", fmtMoney(goal)}};
    return Column{{
                      Row{{Text{::tr("Monthly goal"), type::label}.expand(), button(::tr("Change"))}},
                      ProgressBar{progress, 8, color::seed},
                      dimText(fmtMoney(revenue) + " · " + ::tr("{pct}% of {goal}", share)),
                  },
                  6};
}

}  // namespace

// ---- the card -------------------------------------------------------------------------------------

View moneyCard(const Today& today, MoneySeries shown, Handler<MoneySeries> onChanged) {
    // Without money figures the whole card is left out, the repairs too. Only moneyIn is tested,
    // so the model must set moneyInWeekBefore whenever it sets moneyIn.
    if (!today.model.moneyIn) return {};
    const bool money = shown == MoneySeries::money;
    const QList<double> values = listOf(money ? *today.model.moneyIn : repairsByDay(store(), today.now, 0));
    // The 7 moves the window back by a week, so an index means the same weekday in both lists.
    const QList<double> before = listOf(money ? *today.model.moneyInWeekBefore : repairsByDay(store(), today.now, 7));
    const auto text = [money](double value) { return money ? fmtMoney(value) : QString::number(qRound64(value)); };
    const auto day = [now = today.now](int index) {
        // Index 0 is the oldest day and the last index is today. With 14 days, index 0 goes 13
        // days back, index 7 goes 6 back and index 13 goes 0.
        return shortDay(now.startOfDay().dayAfter(index + 1 - shownDays));
    };
    // Tests for anything other than zero, so a day with a negative sum counts as well.
    const bool any = std::ranges::any_of(values, [](double value) { return value != 0; });
    const QString title = money ? ::tr("Money in, last 14 days") : ::tr("Repairs, last 14 days");
    // The list has a fixed length and is not empty, which max needs. If money only went out, the
    // best day reads as 0 and not as a loss.
    const auto best = [&] { return dimText(::tr("Best day {amount}", {{"amount", text(qMax(0.0, std::ranges::max(values)))}})); };
    const auto label = [&](int index) { return Text{day(index), type::small.sized(12), color::dim}; };

    const View chart = AreaChart{.title = title,
                                 .values = values,
                                 .comparison = before,
                                 .emptyText = money ? ::tr("No payments yet") : ::tr("No repairs made ready yet"),
                                 .valueText = text,
                                 .dayText = day};
    // The sum starts from 0.0 and not 0: accumulate adds in the type of its start value, and an
    // int would cut off the cents on every step.
    const View figures =
        Wrap{{Text{text(std::accumulate(values.begin(), values.end(), 0.0)), type::title}, when(any, best)}, 12, 2};
    const View legend = Wrap{{legendEntry(Tinted{Spacer{}, color::seed, 2}.width(14).height(3), ::tr("These 14 days")),
                              legendEntry(Tinted{Spacer{}, argb(0x80FFFFFF), 0}.width(14).height(1), ::tr("A week earlier"))},
                             16,
                             2};
    const View parts = Column{
        {
            Segmented<MoneySeries>{
                shown, {{MoneySeries::money, ::tr("Money in")}, {MoneySeries::repairs, ::tr("Repairs")}}, std::move(onChanged)},
            figures,
            View(chart).key(money ? "money" : "repairs"),
            Row{{label(0), label(7), label(shownDays - 1)}, 8, Cross::Center, Spread::Between},
            legend,
            Divider{8},
            goalLine(today),
        },
        8};
    return card({title}, {View(parts).pad(8, 0, 8, 0)});
}

}  // namespace ui
