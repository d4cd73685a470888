#include "models/format.h"
#include "models/regions.h"
#include "ui/shared/common.h"
#include "ui/shared/item_search.h"
#include "ui/shared/shop.h"
#include "ui/stock/order_dialog.h"
#include "util/numbers.h"

namespace ui {
namespace {

int stillToCome(const OrderLine& line) { return line.qty - line.received; }

class ReceiveDialog : public ScreenWith<bool> {
public:
    explicit ReceiveDialog(PurchaseOrder order) : m_orderId(order.id) {
        show(order.lines);
        onScan(scannedItems(
            this, [this](const PriceItem& item) { goTo(lineOf(item)); },
            [this](const PriceItem& item) { return lineOf(item) != m_arrived.end(); }));
    }

protected:
    View build() override;
    /// The kit asks only the fields that are in sight.
    bool isEdited() const override {
        return std::ranges::any_of(m_arrived, [](const auto& entry) { return entry.second->isTyped(); });
    }

private:
    void show(const QList<OrderLine>& lines);
    View row(int line);
    View price(const std::map<int, int>& arrived) const;
    View alreadyBooked(const std::map<int, int>& arrived) const;
    std::map<int, int> units() const;
    using Arrived = std::map<int, std::unique_ptr<TextValue>>;
    Arrived::iterator lineOf(const PriceItem& item);
    void goTo(Arrived::iterator line);
    void book();

    const QString m_orderId;
    const QString m_purchaseId = newId();  // a second click books nothing more
    QList<OrderLine> m_lines;              // as they are shown
    Arrived m_arrived;                     // units by line, of those that are still to come
    TextValue m_reference;
};

void ReceiveDialog::show(const QList<OrderLine>& lines) {
    m_lines = lines;
    m_arrived.clear();
    for (int i = 0; i < lines.size(); ++i) {
        if (stillToCome(lines[i]) <= 0) continue;
        const auto& value = m_arrived[i] = std::make_unique<TextValue>(QString::number(stillToCome(lines[i])));
        connect(value.get(), &TextValue::changed, this, &Screen::rebuild);
    }
    rebuild();
}

View ReceiveDialog::build() {
    QList<int> lines;
    for (const auto& [line, value] : m_arrived) lines << line;
    const auto row = [this](int line) { return m_arrived.contains(line) ? this->row(line) : View(Column{}); };
    const auto arrived = units();
    const bool isAny = std::ranges::any_of(arrived, [](const auto& entry) { return entry.second > 0; });
    const bool isMore = std::ranges::any_of(
        m_arrived, [this](const auto& entry) { return toWhole(entry.second->text()) > stillToCome(m_lines[entry.first]); });
    return DialogFrame{
        tr("What arrived?"),
        Column{{Text{tr("Change the numbers if the delivery was short. The rest stays on order."), type::body, color::dim},
                lazyRows(lines, row, 48, 8),
                when(isMore,
                     [] {
                         return Callout{"warning", ::tr("Only what was ordered is booked here. Add the rest as a purchase.")};
                     }),
                when(isAny, [&] { return price(arrived); }), alreadyBooked(arrived),
                Field{&m_reference, tr("Supplier invoice or delivery note no. (optional)")}},
               14},
        {TextButton{tr("Cancel"), [this] { Navigator::of(this).back(); }},
         Button{.label = tr("Book delivery"), .onClick = isAny ? Action([this] { book(); }) : Action(), .onlyItself = true}}};
}

View ReceiveDialog::row(int line) {
    const OrderLine& ordered = m_lines[line];
    const Field count{.value = m_arrived.at(line).get(),
                      .label = {},
                      .hint = ordered.description,
                      .input = Input::Number,
                      .suffix = "/" + QString::number(stillToCome(ordered)),
                      .onlyDigits = true};
    const PriceItem* item = store().item(ordered.itemId);
    const bool isOutside = !ordered.itemId.isEmpty() && (!item || !item->stocked());
    const auto outside = [&] {
        return Text{item ? ::tr("Its stock isn't tracked.") : ::tr("No longer in the price list, so it doesn't go into stock."),
                    type::small, color::warn};
    };
    const View article = Column{{Text{.text = ordered.description, .maxLines = 2}, when(isOutside, outside)}, 2};
    return Row{{View(article).expand(), View(count).width(110)}, 12}.key(QString::number(line));
}

/// As it will be booked.
View ReceiveDialog::price(const std::map<int, int>& arrived) const {
    const PurchaseOrder* order = store().orders().find(m_orderId);
    double net = 0;
    for (const auto& [line, count] : arrived) net += count * m_lines[line].unitCost;
    if (!order || !hasVat(store().settings().countryCode)) return dim(fmtMoney(net));
    return dim(fmtMoney(net) + " + " + fmtTax(store().usualTaxRate(order->supplier)));
}

/// Somebody may have entered the supplier's invoice before anybody booked the delivery.
View ReceiveDialog::alreadyBooked(const std::map<int, int>& arrived) const {
    const Purchase* known = store().boughtAlready(m_orderId, arrived);
    if (!known) return {};
    return Callout{"content_copy", tr("Possible duplicate: {supplier} on {date}, {amount}.",
                                      {{"supplier", known->supplier},
                                       {"date", fmtDate(known->date)},
                                       {"amount", fmtMoney(known->local().gross)}})};
}

std::map<int, int> ReceiveDialog::units() const {
    std::map<int, int> units;
    for (const auto& [line, value] : m_arrived)
        units[line] = int(std::clamp<qint64>(toWhole(value->text()), 0, stillToCome(m_lines[line])));
    return units;
}

ReceiveDialog::Arrived::iterator ReceiveDialog::lineOf(const PriceItem& item) {
    return std::ranges::find_if(m_arrived, [&](const auto& entry) { return m_lines[entry.first].itemId == item.id; });
}

/// Where the number is checked or typed.
void ReceiveDialog::goTo(Arrived::iterator line) {
    if (line == m_arrived.end()) return;
    revealLine(this, int(std::distance(m_arrived.begin(), line)));
    line->second->focusAll();
}

void ReceiveDialog::book() {
    const PurchaseOrder* order = store().orders().find(m_orderId);
    const bool isExpected = order && (order->status == OrderStatus::sent || order->status == OrderStatus::partly);
    if (!isExpected || order->lines != m_lines) {
        // Somebody else may have booked this very delivery.
        show(isExpected ? order->lines : QList<OrderLine>());
        throw ChangedMeanwhile();
    }
    finish(store().receiveOrder(m_orderId, units(), m_reference.trimmed(), m_purchaseId).has_value());
}

}  // namespace

Task<bool> receiveDelivery(Caller from, QString orderId) {
    const PurchaseOrder* order = store().orders().find(orderId);
    if (!order) co_return false;
    co_return (co_await showDialog<ReceiveDialog>(from, *order)).value_or(false);
}

}  // namespace ui
