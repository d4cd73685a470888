#pragma once
#include "models/cash_up.h"
#include "models/sale.h"

/// The money that came in on one day. Its pointers are good until the store next changes.
struct DayTakings {
    DateTime day;                 ///< midnight at its start
    OrderedMap<double> byMethod;  ///< after refunds and voided sales
    double cash = 0;              ///< of it, in the drawer
    double paidOut = 0;           ///< cash spent on purchases
    QList<const Sale*> sales;
    int paymentsCount = 0;  ///< for repairs
    int voidedCount = 0;
    QList<const CreditNote*> refunds;

    double total() const;
};
