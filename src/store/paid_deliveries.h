#pragma once
#include "models/stock.h"

/// What came with some deliveries, or what an invoice asks for.
struct Goods {
    double worth = 0;  ///< without tax
    QHash<QString, double> articles;

    void add(const Purchase& purchase);
    /// Whether an invoice asks for just this, maybe for other prices than the order; or with shipping on top, where only its sum
    /// was typed.
    bool isAskedBy(const Goods& invoice) const;
    bool isAskedWithShippingBy(const Goods& invoice) const;
};

/// Of one supplier, the earliest first.
using Deliveries = QList<const Purchase*>;

Goods goodsOf(const Deliveries& deliveries);

/// Whether one may be the invoice for what came with the other: suppliers send it within a month, with a number of its own.
bool isWithinMonth(DateTime one, DateTime other);

/// Which deliveries an invoice seems to be for: all of an order, or what came within a month, of whichever order.
Deliveries paidBy(const Purchase& invoice, const QList<Deliveries>& byOrder, DateTime lastInvoice);
