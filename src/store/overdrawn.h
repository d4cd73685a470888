#pragma once
#include <QString>

class AppStore;

/// Store credit, points or a gift card of which more was spent than there was, or a counter sale or an invoice that was given
/// back twice: on two PCs that had not heard of each other.
struct Overdrawn {
    enum class Kind { credit, points, giftCard, sale, job };
    Kind kind;
    QString id;     ///< of the customer, the card, the sale or the job
    double amount;  ///< that is missing

    QString text(const AppStore& store) const;
    bool operator==(const Overdrawn&) const = default;
};
QList<Overdrawn> overdrawnIn(const AppStore& store);
