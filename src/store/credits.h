#pragma once
#include "models/credit_note.h"

/// The invoice of a job or the counter sale that a credit note is for, as far as it can still be credited.
struct Creditable {
    QString number, customerId;
    std::optional<DateTime> date;
    QList<LineItem> lines;
    QList<double> left;  ///< of each line
    double amount = 0;   ///< and in money
    double owed = 0;     ///< by the customer, for it and for the other jobs of its invoice
    Totals basis;        ///< its tax and price mode
    bool isUsedDevice = false;

    // What came in for it and was not given back. Money is what is neither store credit nor a gift card.
    double received = 0, money = 0;
    double moneyWorth = 0;  ///< what the money settled, with its roundings
    QString method;         ///< by which money came in last

    bool isStock(int line) const { return lines[line].isPart && (isUsedDevice || !lines[line].itemId.isEmpty()); }
    bool takesAll(const CreditRequest& request) const;  ///< that is left of the lines
};

/// A credit note as it would be booked, without its number.
struct CreditDraft {
    enum Obstacle { none, nothing, tooMuch, reason, way, customer };

    CreditNote note;
    double total = 0;
    double back = 0;      ///< of it, to the customer; the rest lowers what they owe
    bool isRest = false;  ///< earlier notes credited amounts, so the lines tell no longer what is left
    Obstacle obstacle = none;
};
