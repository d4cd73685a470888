#include "store/paid_deliveries.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "models/money.h"

namespace {

/// What comes nearest to the sum of the invoice; of several the first.
Deliveries nearestTo(const Goods& invoice, const QList<Deliveries>& candidates) {
    const auto distance = [&](const Deliveries& some) { return std::abs(invoice.worth - goodsOf(some).worth); };
    const auto nearest = std::ranges::min_element(candidates, {}, distance);
    return nearest == candidates.end() ? Deliveries() : *nearest;
}

}  // namespace

void Goods::add(const Purchase& purchase) {
    worth += purchase.local().net;
    for (const LineItem& line : purchase.lines)
        if (!line.itemId.isEmpty()) articles[line.itemId] += line.qty;
}

bool Goods::isAskedBy(const Goods& invoice) const {
    return (isOwed(worth) && sameMoney(invoice.worth, worth)) || (!invoice.articles.isEmpty() && invoice.articles == articles);
}

bool Goods::isAskedWithShippingBy(const Goods& invoice) const {
    constexpr double mostOnTop = 1.25;
    return invoice.articles.isEmpty() && isOwed(worth) && invoice.worth > worth && invoice.worth <= worth * mostOnTop;
}

Goods goodsOf(const Deliveries& deliveries) {
    Goods goods;
    for (const Purchase* delivery : deliveries) goods.add(*delivery);
    return goods;
}

bool isWithinMonth(DateTime one, DateTime other) { return std::abs(daysBetween(one, other)) <= 31; }

Deliveries paidBy(const Purchase& invoice, const QList<Deliveries>& byOrder, DateTime lastInvoice) {
    const Goods asked = goodsOf({&invoice});
    Deliveries all;
    QList<Deliveries> orders = byOrder, exact;
    orders.removeIf([&](const Deliveries& order) { return order.isEmpty() || !isWithinMonth(invoice.date, order.last()->date); });
    for (const Deliveries& order : byOrder) all += order;
    std::ranges::stable_sort(all, {}, &Purchase::date);

    for (const Deliveries& order : std::as_const(orders))
        if (goodsOf(order).isAskedBy(asked)) exact << order;
    for (qsizetype last = all.size() - 1; last >= 0; --last) {
        if (!isWithinMonth(invoice.date, all[last]->date)) continue;
        Goods goods;
        for (qsizetype first = last; first >= 0 && isWithinMonth(all[first]->date, all[last]->date); --first) {
            goods.add(*all[first]);
            if (goods.isAskedBy(asked)) exact << all.mid(first, last - first + 1);
        }
    }
    if (!exact.isEmpty()) return nearestTo(asked, exact);

    // Most sums are a little more than some deliveries. Shipping is only on top of what wasn't paid yet, or came last.
    const auto isPaid = [&](const Purchase* delivery) { return delivery->date < lastInvoice; };
    QList<Deliveries> unpaid = orders;
    unpaid.removeIf([&](const Deliveries& order) { return std::ranges::any_of(order, isPaid); });
    const Deliveries open = all.mid(std::ranges::find_if_not(all, isPaid) - all.begin());
    if (!all.isEmpty()) unpaid << Deliveries{all.last()};
    if (!open.isEmpty() && isWithinMonth(open.first()->date, open.last()->date)) unpaid << open;
    for (const Purchase* delivery : open | std::views::reverse) unpaid << Deliveries{delivery};
    unpaid.removeIf([&](const Deliveries& some) {
        return !isWithinMonth(invoice.date, some.last()->date) || !goodsOf(some).isAskedWithShippingBy(asked);
    });
    return nearestTo(asked, unpaid);
}
