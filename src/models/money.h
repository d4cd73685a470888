#pragma once
#include <cmath>
#include <optional>

// Prices are kept as they were entered. What is asked for, paid and given back is whole cents, or whatever the
// currency's smallest unit is.

/// Amounts are compared by these two alone: sums of them, and records of earlier versions, have fractions of a cent.
inline bool isOwed(double amount) { return amount > 0.004; }
inline bool sameMoney(double a, double b) { return !isOwed(std::abs(a - b)); }

/// What is left to pay, in whole cents. Half of one is nothing: earlier versions settled the exact sums of prices.
double leftToPay(double amount, int decimals);

/// Cash that a customer hands over.
struct CashTaken {
    double due = 0;
    std::optional<double> received = {};  ///< none: nobody counted it

    double change() const;  ///< negative while it is too little
    bool isShort() const { return isOwed(-change()); }
};

/// The nearest amount that can be paid in coins, halves away from zero. Without a step, the amount itself.
double roundCash(double amount, double step);
