#include <algorithm>

#include "models/format.h"
#include "models/money.h"
#include "models/record_lists.h"
#include "reports/sale_documents.h"
#include "store/takings.h"
#include "ui/counter/counter.h"
#include "ui/counter/panels.h"
#include "ui/counter/parts.h"
#include "ui/shared/papers.h"
#include "ui/shared/row_of.h"

namespace ui {
namespace {

View countOf(const CashUp& day) {
    if (!day.countedCash) return dim(::tr("Cash not counted"));
    return cashDifference(*day.countedCash, day.expectedCash,
                          {TL_TEXT("Cash correct"), TL_TEXT("Cash over by {amount}"), TL_TEXT("Cash short by {amount}")});
}

bool agrees(const CashUp& day, const DayTakings& now) {
    const bool isPaidOut = sameMoney(now.paidOut, store().payable(day.paidOut));  // earlier versions kept fractions of a cent
    // Another way to pay may have been cash then. What the drawer took tells, unless today's neither took nor paid anything.
    const bool isSameDrawer = sameMoney(now.cash, day.expectedCash - day.cashFloat + day.paidOut) &&
                              !(sameMoney(now.cash, 0) && sameMoney(now.paidOut, 0));
    return sameMoney(now.total(), day.total()) && (isPaidOut || !isSameDrawer);
}

}  // namespace

Task<> printDayReport(Caller from, QString cashUpId) {
    const CashUp* day = store().cashUps().find(cashUpId);
    if (day) co_await printPaper(from, [day = *day] { return dayReport(store(), day); });
}

View DayReportsPanel::build() {
    QStringList days;
    for (const CashUp* day : newestFirst(allOf(store().cashUps()), &CashUp::at)) days << day->id;
    if (days.isEmpty()) return {};
    return titledPanel(tr("Day reports"), {},
                       {lazyRows(days, rowOf(&AppStore::cashUps, [this](const CashUp& day) { return row(day); }), 48, 10)});
}

View DayReportsPanel::row(const CashUp& day) {
    // What another PC sold alone may arrive when the day is long closed, and a receipt be entered the day after.
    const DayTakings now = store().takingsToReport(day.day);
    // Once that evening is over, what moved after the closing is left to the next day's report.
    const auto isLeft = [&] {
        return !sameDay(day.day, DateTime::now()) && agrees(day, store().takingsToReport(day.day, day.at));
    };
    const bool isOutdated = day.id == store().cashUpFor(day.day)->id && !agrees(day, now) && !isLeft();
    const auto warning = [&] {
        const bool isReceived = sameMoney(now.total(), day.total());
        const QString text = isReceived ? tr("The drawer is now expected to hold {amount} for this day. Close it again.",
                                             {{"amount", fmtMoney(now.expectedCash(day.cashFloat))}})
                                        : tr("It is {amount} by now. Close this day again.", {{"amount", fmtMoney(now.total())}});
        return Text{text, type::small, color::warn};
    };
    const QString title = fmtDate(day.day) + " · " + fmtMoney(day.total());
    return Row{{Icon{"receipt_long", 20, color::dim},
                Column{{oneLine(title, type::label), countOf(day), when(isOutdated, warning)}, 2}.expand(),
                IconButton{"print", tr("Print"), [this, id = day.id] { return printDayReport(this, id); }}},
               12};
}

}  // namespace ui
