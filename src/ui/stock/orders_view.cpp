#include "models/format.h"
#include "models/record_lists.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/row_of.h"
#include "ui/stock/order_dialog.h"

namespace ui {
namespace {

class OrdersView : public ShopScreen {
protected:
    View build() override;

private:
    void takeOrders();
    View section(const QString& title, const QStringList& ids);
    View row(const PurchaseOrder& order);
    Flow orderLowItems();
    Flow newOrder();
    Flow open(QString orderId);

    QStringList m_open, m_done;
    int m_low = 0;  // how many items are to be ordered
};

void OrdersView::takeOrders() {
    m_open.clear();
    m_done.clear();
    for (const PurchaseOrder* order : newestFirst(allOf(store().orders()), &PurchaseOrder::createdAt))
        (::isOpen(order->status) ? m_open : m_done) << order->id;
    m_low = int(store().itemsToOrder().size());
}

View OrdersView::build() {
    takeOrders();
    const OutlinedButton low{
        m_low == 0 ? tr("Nothing is low on stock") : trn(m_low, "Order 1 low item", "Order {n} low items"),
        m_low == 0 ? Action() : Action([this] { orderLowItems(); }), "inventory_2"};
    const auto none = [] {
        return EmptyState{
            "local_shipping", tr("No orders yet"),
            tr("Make an order from the parts that are low on stock, send it to the supplier as a PDF, and book the "
               "delivery when it arrives: the parts go into stock and the cost into Purchases.")};
    };
    return Column{{Wrap{{low, Button{tr("New order"), [this] { newOrder(); }, "add"}}},
                   when(m_open.isEmpty() && m_done.isEmpty(), none),
                   section(tr("Open orders ({n})", {{"n", m_open.size()}}), m_open), section(tr("Done"), m_done)},
                  14};
}

View OrdersView::section(const QString& title, const QStringList& ids) {
    if (ids.isEmpty()) return {};
    const auto rows = lazyRows(ids, rowOf(&AppStore::orders, [this](const PurchaseOrder& order) { return row(order); }));
    return Column{{SectionTitle{title}, rows}, 0};
}

View OrdersView::row(const PurchaseOrder& order) {
    const QColor tint = orderColor(order.status);
    const QString title = order.number + " · " + (order.supplier.isEmpty() ? tr("No supplier") : order.supplier);
    QStringList details{trn(order.lines.size(), "1 line", "{n} lines")};
    if (order.status == OrderStatus::partly) details << trn(order.outstanding(), "1 still to come", "{n} still to come");
    details << fmtDate(order.sentAt.value_or(order.createdAt));
    const auto total = [&] { return Text{fmtMoney(order.total()), type::label.bold()}; };
    const View content =
        Row{{IconBadge{"local_shipping", tint},
             Column{{oneLine(title, type::label.bold()), oneLine(details.join(" · "), type::small, color::dim)}, 2}.expand(),
             when(order.total() > 0, total), Pill{label(order.status), tint}},
            12};
    return Panel{content, {14, 12, 14, 12}, [this, id = order.id] { open(id); }, title};
}

Flow OrdersView::orderLowItems() {
    const QList<PurchaseOrder> drafts = store().draftOrdersForLowStock();
    if (drafts.isEmpty()) co_return;
    snack(this, trn(drafts.size(), "1 draft order made", "{n} draft orders made"));
    if (drafts.size() == 1) co_await showOrderDialog(this, drafts.first());
}

Flow OrdersView::newOrder() { co_await showOrderDialog(this, store().newOrder()); }

Flow OrdersView::open(QString orderId) {
    if (const PurchaseOrder* order = store().orders().find(orderId)) co_await showOrderDialog(this, *order);
}

}  // namespace

QColor orderColor(OrderStatus status) {
    switch (status) {
        case OrderStatus::draft:
            break;
        case OrderStatus::sent:
            return color::accentSoft;
        case OrderStatus::partly:
            return color::warn;
        case OrderStatus::received:
            return color::good;
        case OrderStatus::cancelled:
            return color::error;
    }
    return color::dim;
}

View ordersView() { return part<OrdersView>(); }

}  // namespace ui
