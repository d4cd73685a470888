#include "models/format.h"
#include "models/record_lists.h"
#include "store/takings.h"
#include "ui/counter/counter.h"
#include "ui/counter/panels.h"
#include "ui/counter/parts.h"
#include "ui/pages.h"
#include "ui/shared/main_computer.h"
#include "ui/shared/row_of.h"
#include "util/joined.h"

namespace ui {
namespace {

constexpr int rowHeight = 48;

QStringList searchedTexts(const Sale& sale) {
    QStringList texts{sale.number};
    for (const LineItem& line : sale.lines) texts << line.description << line.serial;
    return texts;
}

QString summaryOf(const Sale& sale) {
    if (sale.voidedAt) {
        const TextValues values{{"date", fmtDate(*sale.voidedAt)}, {"reason", sale.voidReason}};
        return sale.voidReason.isEmpty() ? ::tr("Refunded {date}", values) : ::tr("Refunded {date}: {reason}", values);
    }
    QStringList items;
    for (const LineItem& line : sale.lines) items << line.description;
    const QString method = sale.method.isEmpty() ? QString() : store().settings().methodLabel(sale.method);
    return joined({joined(items, ", "), method, refundText(sale)});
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

}  // namespace

View saleRow(QWidget* page, const Sale& sale, bool showsDate) {
    const bool isVoid = sale.voidedAt.has_value();
    const Type struck = isVoid ? type::label.struckOut() : type::label;
    const QColor ink = isVoid ? color::dim : color::text;
    const QString time = showsDate ? fmtDateTime(sale.at) : fmtTime(sale.at);
    // What was refunded stands at the end, and the day's total is less by it.
    const Text summary{summaryOf(sale), type::small, color::dim, sale.creditNotes.isEmpty() ? 1 : 0};
    const View texts =
        Column{{oneLine(time + " · " + sale.number, struck, ink), summary,
                when(receiptOnItsWay(sale), receiptOnItsWayPill)},
               2};
    return Row{{isVoid ? Icon{"block", 20, color::error} : Icon{"shopping_bag", 20, color::good}, View(texts).expand(),
                Text{fmtMoney(sale.amountPaid(store().settings())), isVoid ? struck.bold() : type::label.bold(), ink},
                menuOf(page, sale)},
               12};
}

SalesPanel::SalesPanel() : m_search(searchedTexts) { connect(&m_query, &TextValue::changed, this, &Screen::rebuild); }

View SalesPanel::build() {
    const DateTime now = DateTime::now(), midnight = now.startOfDay();
    QList<const Sale*> today = store().salesIn(midnight, midnight.dayAfter(1));
    today.removeIf([&](const Sale* sale) { return sale->at < midnight; });  // only refunded today
    QStringList rows;
    for (const Sale* sale : newestFirst(today, &Sale::at)) rows << sale->id;
    double total = 0;
    for (const Sale* sale : store().takings(now).sales) total += sale->received(store().settings());

    const auto none = [] { return dim(tr("No counter sales today.")); };
    const auto list = [&] {
        return lazyRows(rows, rowOf(&AppStore::sales, [this](const Sale& sale) { return saleRow(this, sale, false); }), rowHeight)
            .key("today");
    };
    return titledPanel(tr("Today's sales"), Text{fmtMoney(total), type::section.bold()},
                       {when(rows.isEmpty(), none), when(!rows.isEmpty(), list),
                        when(store().sales().size() > today.size(), [this] { return earlier(); })});
}

View SalesPanel::earlier() {
    const auto flip = [this] {
        m_showsEarlier = !m_showsEarlier;
        m_query.clear();
        rebuild();
    };
    if (!m_showsEarlier) return TextButton{tr("Earlier sales"), flip, "expand_more"};
    const QStringList found = findEarlier();
    return Views{
        TextButton{tr("Hide earlier sales"), flip, "expand_less"},
        Field{
            .value = &m_query, .label = {}, .hint = tr("Search receipt number or article"), .icon = "search", .autofocus = true},
        when(found.isEmpty(), [] { return dim(tr("No matches.")); }),
        lazyRows(found, rowOf(&AppStore::sales, [this](const Sale& sale) { return saleRow(this, sale, true); }), rowHeight)
            .key("earlier")};
}

QStringList SalesPanel::findEarlier() {
    m_search.follow(store().sales());
    m_search.lookFor(plainLetters(m_query.trimmed()));
    const DateTime midnight = DateTime::now().startOfDay();
    QStringList found;
    for (const int place : m_newestFirst.of(m_search.records()))
        if (const Sale& sale = m_search.records().at(place); m_search.matches(place) && sale.at < midnight) found << sale.id;
    return found;
}

}  // namespace ui
