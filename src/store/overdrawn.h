#pragma once
#include "store/moved_amounts.h"

class AppStore;
struct ShopData;

/// Store credit, points or a gift card of which more was spent than there was: on two PCs that had not heard of each other.
struct Overdrawn {
    MovedAmounts::Kind kind;
    QString id;     ///< of the customer, or the card
    double amount;  ///< that is missing

    QString text(const AppStore& store) const;
    bool operator==(const Overdrawn&) const = default;
};
QList<Overdrawn> overdrawnIn(const ShopData& data);
