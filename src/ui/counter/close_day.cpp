#include "link/shop_link.h"
#include "models/format.h"
#include "models/money.h"
#include "store/takings.h"
#include "ui/counter/counter.h"
#include "ui/counter/parts.h"
#include "ui/shared/cash_field.h"
#include "ui/shared/common.h"
#include "ui/shared/main_computer.h"
#include "ui/shared/record_form.h"

namespace ui {
namespace {

constexpr int mostNamed = 4;

QString floatLabel() { return ::tr("Float in the drawer ({currency})", {{"currency", store().settings().currency}}); }

class FloatDialog : public ScreenWith<double> {
protected:
    View build() override {
        return DialogFrame{
            tr("Float{#money}"),
            Field{.value = &m_float,
                  .label = floatLabel(),
                  .input = Input::Number,
                  .help = tr("Change you start each day with; used when the day is closed")},
            {TextButton{tr("Cancel"), [this] { close(); }}, Button{tr("Save"), [this] { finish(m_float.number()); }}}};
    }

private:
    const double m_now = store().settings().cashFloat;
    NumberValue m_float{m_now, m_now > 0 ? fmtNum(m_now) : QString()};
};

/// In the morning yesterday is counted, while today has taken nothing yet.
DateTime dayToClose() {
    const DateTime today = DateTime::now();
    for (int back = 0; back < 7; ++back) {
        const DateTime day = today.dayAfter(-back);
        const DayTakings takings = store().takings(day);
        if (takings.byMethod.begin() != takings.byMethod.end() || takings.paidOut != 0)
            return back > 0 && store().cashUpFor(day) ? today : day;
    }
    return today;
}

/// Shows what a day took in, counts the drawer and closes the day; gives the record's id.
class CloseDayDialog : public ShopScreenOf<ScreenWith<QString>> {
public:
    CloseDayDialog() {
        connect(&m_counted, &TextValue::changed, this, &Screen::rebuild);
        if (shopLink()) shopLink()->onChange(this, [this] { rebuild(); });
        store().onChange(this, [this] {
            m_takings = store().takingsToReport(m_day);
            m_uncounted = store().uncountedCash();
        });
    }

protected:
    View build() override;

private:
    View day();
    View received(const DayTakings& takings);
    View drawer(const DayTakings& takings);
    Flow chooseDay();
    Flow setFloat();
    std::optional<double> counted() const { return cashTaken(m_counted, 0).received; }
    void closeIt();

    const QString m_cashUpId = newId();  // a second click closes nothing more
    DateTime m_day = dayToClose();
    // These may look through years: too much for every keystroke.
    DayTakings m_takings = store().takingsToReport(m_day);
    std::map<DateTime, double> m_uncounted = store().uncountedCash();
    TextValue m_counted, m_note;
};

Text caption(const QString& text) { return {text, type::small.semibold(), color::dim}; }
View figure(const QString& label, double amount, const Type& type = type::body) {
    return Row{{Text{label, type}.expand(), Text{fmtMoney(amount), type}}};
}

View CloseDayDialog::build() {
    return DialogFrame{
        tr("Close the day"),
        Column{{day(), received(m_takings), drawer(m_takings), Field{.value = &m_note, .label = tr("Note (optional)")}}, 14},
        {TextButton{tr("Cancel"), [this] { close(); }},
         Button{.label = tr("Close and print"), .onClick = [this] { closeIt(); }, .onlyItself = !counted()}},
        440};
}

View CloseDayDialog::day() {
    const CashUp* closed = store().cashUpFor(m_day);
    const auto again = [&] {
        return Text{tr("Already closed at {time}. Closing again adds a new day report.", {{"time", fmtTime(closed->at)}}),
                    type::small, color::warn};
    };
    const auto withCash = [](const QString& what, double cash) { return what + " (" + fmtMoney(cash) + ')'; };
    QStringList uncounted;
    int more = 0;
    double moreCash = 0;
    for (auto day = m_uncounted.rbegin(); day != m_uncounted.rend(); ++day) {
        if (sameDay(day->first, m_day)) continue;
        if (uncounted.size() < mostNamed) {
            uncounted << withCash(fmtDate(day->first), day->second);
        } else {
            ++more;
            moreCash += day->second;
        }
    }
    if (more > 0) uncounted << withCash(trn(more, "1 more", "{n} more"), moreCash);
    const auto others = [&] {
        return Text{tr("Days not closed, cash not counted: {days}", {{"days", uncounted.join(", ")}}), type::small, color::warn};
    };
    const QStringList apart = shopLink() ? apartOn(m_day, shopLink()->view().apart) : QStringList();
    const auto missing = [&] {
        return Callout{"link_off",
                       tr("Not connected: {pcs}. Cash taken there may still be missing here.", {{"pcs", apart.join(", ")}}),
                       color::warn};
    };
    return Column{{Row{{Text{fmtDate(m_day), type::section}.expand(), TextButton{tr("Other day"), [this] { chooseDay(); }}}},
                   when(closed, again), when(!uncounted.isEmpty(), others), when(!apart.isEmpty(), missing)},
                  4};
}

View CloseDayDialog::received(const DayTakings& takings) {
    const auto [in, out] = InAndOut(takings.byMethod, takings.givenBack);
    const auto row = [](const auto& method) { return figure(store().settings().methodLabel(method.first), method.second); };
    QStringList counts{trn(double(takings.sales.size()), "1 counter sale", "{n} counter sales"),
                       trn(takings.paymentsCount, "1 repair payment", "{n} repair payments")};
    const auto refunded = takings.voidedCount + takings.refundsCount;
    if (refunded > 0) counts << trn(double(refunded), "1 refunded", "{n} refunded");
    const QString late = lateLabel(takings.lateSince, takings.late, store().settings());
    return Column{{caption(tr("Received{#money}")),
                   when(in.isEmpty(),
                        [] {
                            return Text{tr("Nothing received on this day."), type::body, color::dim};
                        }),
                   each(in, row), when(!out.isEmpty(), [] { return caption(tr("Given back")); }), each(out, row), Divider{4},
                   figure(tr("Total"), takings.total(), type::label), when(!late.isEmpty(), [&] { return dim(late); }),
                   dim(counts.join(" · "))},
                  6};
}

View CloseDayDialog::drawer(const DayTakings& takings) {
    const AppSettings& settings = store().settings();
    const double expected = takings.expectedCash(settings.cashFloat);
    const View result = counted()
                            ? cashDifference(*counted(), expected,
                                             {TL_TEXT("Correct"), TL_TEXT("Over by {amount}"), TL_TEXT("Short by {amount}")})
                            : View(dim(tr("Leave empty if you do not count cash")));
    const auto edit = [this] { return IconButton{"edit", floatLabel(), [this] { setFloat(); }}; };
    return Column{{caption(tr("Cash drawer ({method})", {{"method", settings.methodLabel(settings.cashMethod)}})),
                   Row{{Text{tr("Float{#money}")}, when(store().can(Permission::prices), edit),
                        Text{fmtMoney(settings.cashFloat), type::body, color::text, 1, Qt::AlignRight}.expand()}},
                   figure(tr("Cash taken"), takings.cash),
                   when(isOwed(qAbs(takings.paidOut)), [&] { return figure(purchasesLabel(takings.paidOut), -takings.paidOut); }),
                   figure(tr("Expected in drawer"), expected, type::label),
                   Column{{Field{.value = &m_counted,
                                 .label = tr("Cash counted ({currency})", {{"currency", settings.currency}}),
                                 .input = Input::Number},
                           View(result).pad(14, 0, 14, 0)},
                          4}
                       .pad(0, 6, 0, 0)},
                  6};
}

Flow CloseDayDialog::chooseDay() {
    const std::optional<QDate> picked = co_await pickDate(
        this,
        {.title = tr("Other day"), .initial = dayOf(m_day), .last = dayOf(DateTime::now())});
    if (!picked) co_return;
    m_day = momentOf(*picked);
    m_takings = store().takingsToReport(m_day);
    rebuild();
}

/// Without it the first count is over by just that.
Flow CloseDayDialog::setFloat() {
    const std::optional<double> amount = co_await showDialog<FloatDialog>(this);
    if (amount) store().changeSettings([&](AppSettings& shop) { shop.cashFloat = *amount; });
}

void CloseDayDialog::closeIt() {
    const std::optional<CashUp> closed =
        guardMain(this, [&] { return store().closeDay(m_day, counted(), m_note.trimmed(), m_cashUpId); });
    if (closed) finish(closed->id);
}

}  // namespace

Task<bool> closeDay(Caller from) {
    if (!store().canUseMain()) {
        sayNeedsMain(from);
        co_return false;
    }
    const std::optional<QString> cashUpId = co_await showDialog<CloseDayDialog>(from);
    if (cashUpId) co_await printDayReport(from, *cashUpId);
    co_return cashUpId.has_value();
}

}  // namespace ui
