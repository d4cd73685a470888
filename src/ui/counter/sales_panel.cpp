#include "models/format.h"
#include "store/takings.h"
#include "ui/counter/counter.h"
#include "ui/counter/panels.h"
#include "ui/counter/parts.h"
#include "ui/pages.h"
#include "ui/shared/main_computer.h"
#include "util/joined.h"

namespace ui {
namespace {

constexpr int earlierDays = 60, mostEarlier = 150;

QString summaryOf(const Sale& sale) {
    if (sale.voidedAt) {
        const TextValues values{{"date", fmtDate(*sale.voidedAt)}, {"reason", sale.voidReason}};
        return sale.voidReason.isEmpty() ? ::tr("Refunded {date}", values) : ::tr("Refunded {date}: {reason}", values);
    }
    QStringList items, credits;
    for (const LineItem& line : sale.lines) items << line.description;
    for (const CreditNote& note : sale.creditNotes) credits << note.number;
    const QString method = sale.method.isEmpty() ? QString() : store().settings().methodLabel(sale.method);
    const QString refunded =
        credits.isEmpty() ? QString()
                          : ::tr("Refunded {amount} ({numbers})",
                                 {{"amount", fmtMoney(sale.credited(store().settings()))}, {"numbers", credits.join(", ")}});
    return joined({joined(items, ", "), method, refunded});
}

MenuButton menuOf(QWidget* page, const Sale& sale) {
    const QString id = sale.id;
    std::vector<MenuItem> items{{::tr("Print receipt"), [=] { return printSaleReceipt(page, id); }, "print"},
                                {::tr("Share receipt"), [=] { return shareSaleReceipt(page, id); }, "share"}};
    if (!sale.fullyCredited(store().settings()))
        items.push_back({::tr("Refund{#verb}"), [=] { return showCreditNoteSheet(page, {.saleId = id}); }, "undo"});
    for (const CreditNote& note : sale.creditNotes)
        items.push_back({::tr("Print credit note {number}", {{"number", note.number}}),
                         [=, noteId = note.id] { return printCreditNote(page, {.saleId = id}, noteId); }, "print"});
    return {std::move(items), ::tr("More")};
}

View saleRow(QWidget* page, const Sale& sale, bool showsDate) {
    const bool isVoid = sale.voidedAt.has_value();
    const Type struck = isVoid ? type::label.struckOut() : type::label;
    const QColor ink = isVoid ? color::dim : color::text;
    const QString time = showsDate ? fmtDateTime(sale.at) : fmtTime(sale.at);
    const View texts =
        Column{{oneLine(time + " · " + sale.number, struck, ink), oneLine(summaryOf(sale), type::small, color::dim),
                when(receiptOnItsWay(sale), receiptOnItsWayPill)},
               2};
    return Row{{isVoid ? Icon{"block", 20, color::error} : Icon{"shopping_bag", 20, color::good}, View(texts).expand(),
                Text{fmtMoney(store().payable(sale.amountPaid())), isVoid ? struck.bold() : type::label.bold(), ink},
                menuOf(page, sale)},
               12}
        .key(sale.id);
}

}  // namespace

View SalesPanel::build() {
    const DateTime now = DateTime::now(), start = now.startOfDay().dayAfter(-earlierDays);
    QList<Sale> today, earlier;
    for (const Sale* sale : store().salesByDate()) {
        if (sameDay(sale->at, now))
            today << *sale;
        else if (sale->at > start && earlier.size() < mostEarlier)
            earlier << *sale;
    }
    double total = 0;
    for (const Sale* sale : store().takings(now).sales) total += store().payable(sale->amountPaid());

    const auto none = [] { return dim(tr("No counter sales today.")); };
    const auto toggle = [this] {
        const QString label = m_showsEarlier ? tr("Hide earlier sales") : tr("Earlier sales (last 60 days)");
        const auto flip = [this] {
            m_showsEarlier = !m_showsEarlier;
            rebuild();
        };
        return TextButton{label, flip, m_showsEarlier ? "expand_less" : "expand_more"};
    };
    const auto rows = [this](const QList<Sale>& sales, bool showsDate) {
        return lazyRows(
            sales, [this, showsDate](const Sale& sale) { return saleRow(this, sale, showsDate); }, 48);
    };
    return titledPanel(tr("Today's sales"), Text{fmtMoney(total), type::section.bold()},
                       {when(today.isEmpty(), none), when(!today.isEmpty(), [&] { return rows(today, false).key("today"); }),
                        when(!earlier.isEmpty(), toggle),
                        when(m_showsEarlier && !earlier.isEmpty(), [&] { return rows(earlier, true).key("earlier"); })});
}

}  // namespace ui
