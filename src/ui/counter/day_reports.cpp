#include <algorithm>

#include "models/format.h"
#include "models/money.h"
#include "models/record_lists.h"
#include "reports/sale_documents.h"
#include "ui/counter/counter.h"
#include "ui/counter/panels.h"
#include "ui/counter/parts.h"
#include "ui/shared/papers.h"

namespace ui {
namespace {

constexpr int mostShown = 14;

View countOf(const CashUp& day) {
    if (!day.countedCash) return dim(::tr("Cash not counted"));
    return cashDifference(*day.countedCash, day.expectedCash,
                          {TL_TEXT("Cash correct"), TL_TEXT("Cash over by {amount}"), TL_TEXT("Cash short by {amount}")});
}

}  // namespace

Task<> printDayReport(Caller from, QString cashUpId) {
    const CashUp* day = store().cashUps().find(cashUpId);
    if (day) co_await printPaper(from, [day = *day] { return dayReport(store(), day); });
}

View DayReportsPanel::build() {
    const QList<const CashUp*> days = newestFirst(allOf(store().cashUps()), &CashUp::at).mid(0, mostShown);
    if (days.isEmpty()) return {};
    const auto [first, last] = std::ranges::minmax(days, {}, &CashUp::day);
    const std::map<DateTime, double> money = store().moneyInByDay(first->day, last->day.dayAfter(1));
    // What another PC sold alone may arrive when the day is long closed.
    const auto isOutdated = [&](const CashUp* day, double now) {
        return day == store().cashUpFor(day->day) && !sameMoney(now, day->total());
    };
    const auto row = [&, this](const CashUp* day) {
        const auto taken = money.find(day->day.startOfDay());
        const double now = taken == money.end() ? 0 : taken->second;
        const QString title = fmtDate(day->day) + " · " + fmtMoney(day->total());
        return Row{{Icon{"receipt_long", 20, color::dim}, Column{{oneLine(title, type::label), countOf(*day),
                            when(isOutdated(day, now),
                                 [&] {
                                     return Text{tr("It is {amount} by now. Close this day again.", {{"amount", fmtMoney(now)}}), type::small,
                                                 color::warn};
                                 })},
                           2}
                        .expand(),
                    IconButton{"print", tr("Print"), [this, id = day->id] { return printDayReport(this, id); }}},
                   12}
            .key(day->id);
    };
    return titledPanel(tr("Day reports"), {}, {each(days, row)}, 10);
}

}  // namespace ui
