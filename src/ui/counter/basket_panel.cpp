#include <QFontMetrics>

#include "models/format.h"
#include "ui/counter/counter.h"
#include "ui/counter/panels.h"
#include "ui/counter/parts.h"
#include "ui/pages.h"
#include "ui/shared/common.h"

namespace ui {
namespace {

/// The ways to pay are one stop for Tab.
struct PayButton {
    ButtonOf<ButtonLook::Filled> first;
    ButtonOf<ButtonLook::Outlined> other;
    bool isFirst;
    using Widget = ButtonWidget;
    void update(ButtonWidget& w) const {
        w.inGroup = true;
        isFirst ? first.update(w) : other.update(w);
    }
    UI_MODIFIERS
};

}  // namespace

BasketPanel::BasketPanel(std::shared_ptr<Till> till) : m_till(std::move(till)) {
    connect(m_till.get(), &Till::changed, this, &Screen::rebuild);
    connect(m_till.get(), &Till::paymentWanted, this, [this] { focusIn("payment"); });
    connect(m_till.get(), &Till::added, this, [this](const QString& lineId) {
        if (isWide(this)) reveal(lineId);  // else the whole page would move under the hand
    });
}

// ---- what it shows ---------------------------------------------------------------------------

View BasketPanel::build() {
    const bool isEmpty = m_till->isEmpty();
    const auto clearButton = [this] { return TextButton{tr("Clear"), [this] { clear(); }}; };
    const auto dim = [](const QString& text) { return Text{text, type::small, color::dim}; };
    const View lines = Column{each(m_till->lines(), [this](const Till::Line& sold) { return line(sold); }), 2};
    const int most = isWide(this) ? QWIDGETSIZE_MAX : qMax(110, int(window()->height() - 590 * textScale()));
    return titledPanel(tr("Sale"), when(!isEmpty, clearButton),
                       {when(isEmpty, [&] { return dim(tr("Tap a product to add it.")); }),
                        // The total and the ways to pay stay in sight, however much is bought.
                        when(!isEmpty, [&] { return Scroll{lines}.shrink().maxHeight(most).pad(-6, 0, 0, 0); }), Divider{2},
                        total(), customer(), payment().key("payment")});
}

View BasketPanel::line(const Till::Line& sold) {
    const LineItem& item = sold.item;
    const View texts = Column{{Text{item.description, type::label, color::text, 2},
                               Text{fmtNum(item.qty) + " × " + fmtMoney(item.unitPrice), type::small, color::dim}},
                              2}
                           .pad(6);
    const auto add = [this, id = sold.id](int units) { return [this, id, units] { m_till->addUnits(id, units); }; };
    return Row{{Clickable{texts, [this, id = sold.id] { edit(id); }, item.description, 8}.expand(),
                IconButton{"remove", tr("Fewer"), add(-1)}, IconButton{"add", tr("More"), add(1)},
                Text{.text = fmtMoney(item.qty * item.unitPrice), .type = type::label, .textAlign = Qt::AlignRight}.minWidth(
                    int(84 * textScale()))},
               2}
        .key(sold.id);
}

View BasketPanel::total() {
    const Totals totals = m_till->totals().rounded(store().settings().currencyDecimals);
    const TextValues values{{"tax", fmtTax(totals.rate)}, {"amount", fmtMoney(totals.tax)}, {"net", fmtMoney(totals.net)}};
    return Column{{Row{{Text{tr("Total"), type::section}.expand(), Text{fmtMoney(totals.gross), type::headline.bold()}}},
                   Text{totals.inclusive ? tr("Includes {tax}: {amount}", values) : tr("Net {net} + {tax} {amount}", values),
                        type::small, color::dim}},
                  2};
}

View BasketPanel::customer() {
    const Customer* customer = store().customer(m_till->customerId());
    const auto pick = [this] { pickCustomer(); };
    const auto remove = [this] { m_till->setCustomer({}); };
    return Row{
        {Icon{"person", 20, customer ? color::accentSoft : color::dim},
         customer ? oneLine(customer->name).expand() : oneLine(tr("No customer (optional)"), type::body, color::dim).expand(),
         customer ? View(IconButton{"close", tr("Remove customer"), remove}) : View(TextButton{tr("Add"), pick})}};
}

View BasketPanel::payment() {
    const QStringList methods = moneyMethods();
    const auto cash = std::ranges::find_if(methods, [](const QString& method) { return store().isCashMethod(method); });
    const QString prompt = m_till->isEmpty() ? tr("Add something, then tap how they pay.") : tr("Tap how they pay:");
    return Column{{when(!m_till->isEmpty() && cash != methods.end(), [&] { return received(*cash); }),
                   when(!m_till->change(),
                        [&] {
                            return Text{prompt, type::small, color::dim};
                        }),
                   this->methods()},
                  12};
}

View BasketPanel::received(const QString& cash) {
    const std::optional<double> change = m_till->change();
    const auto back = [&] {
        return *change >= 0 ? Text{tr("Change: {amount}", {{"amount", fmtMoney(*change)}}), type::title.bold(), color::good}
                            : Text{tr("{amount} short", {{"amount", fmtMoney(-*change)}}), type::title.bold(), color::error};
    };
    return Column{{Field{.value = &m_till->received,
                         .label = tr("Cash received (optional)"),
                         .input = Input::Number,
                         .onSubmit = [this, cash] { return pay(cash); }},
                   when(change.has_value(), back)}};
}

View BasketPanel::methods() {
    QFont smallest = fontOf(type::label);  // that a button sets its label in before it cuts it off
    smallest.setPixelSize(smallest.pixelSize() * 4 / 5);
    const QFontMetrics metrics(smallest);
    constexpr int gap = 12;
    int widest = 150;
    Views buttons;
    for (const QString& method : moneyMethods()) {
        const QString name = store().settings().methodLabel(method);
        const QString label = m_till->isEmpty() ? name : name + "  " + fmtMoney(m_till->due(method));
        const Action choose = m_till->isEmpty() ? Action() : Action([this, method] { return pay(method); });
        buttons.push_back(PayButton{{label, choose}, {label, choose}, buttons.empty()}.fill().height(56).key(method));
        widest = qMax(widest, metrics.horizontalAdvance(label) + 24);
    }
    return ResponsiveGrid{std::move(buttons), widest, gap, [widest](int width) { return (width + gap) / (widest + gap); }};
}

// ---- what the user does ----------------------------------------------------------------------

Flow BasketPanel::edit(QString lineId) {
    const Alive here(this);
    const auto line = std::ranges::find(m_till->lines(), lineId, &Till::Line::id);
    if (line == m_till->lines().end()) co_return;
    const LineItem before = line->item;
    std::optional<LineItem> edited = co_await showLineItemDialog(this, store().settings().pricesIncludeTax, before);
    if (!edited || !here) co_return;
    if (!maySell(this, *edited)) edited->unitPrice = before.unitPrice;  // the rest of the edit stays
    m_till->change(lineId, *edited);
}

void BasketPanel::clear() {
    snack(this, {.text = tr("Sale cleared."),
                 .actionLabel = tr("Undo"),
                 .action = [till = std::weak_ptr(m_till), kept = m_till->clear()] {
                     if (const auto open = till.lock()) open->restore(kept);
                 }});
}

Task<> BasketPanel::pay(QString method) {
    m_till->choose(method);
    if (store().isCashMethod(method) && m_till->change().value_or(0) < 0) {
        snack(this, tr("The cash received is less than the total."));
        co_return;
    }
    if (!m_till->isEmpty() && mayWrite(this)) co_await showSaleDone(this, m_till->sell());
}

}  // namespace ui
