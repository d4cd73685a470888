#pragma once

// Amounts are kept as they were entered, unrounded. Two rules settle when one
// counts as another.

/// An amount this close to zero counts as zero.
constexpr double MoneyTolerance = 0.004;

inline bool isOwed(double amount) { return amount > MoneyTolerance; }
bool sameMoney(double a, double b);

/// Whether `amount` is all of `due`, exactly or as it is displayed with so many decimals.
bool isAllOf(double due, double amount, int decimals);

/// The nearest amount that can be paid in coins, halves away from zero. Without a step, the amount itself.
double roundCash(double amount, double step);

/// The rounding to record beside `paid`, so that both together settle `due` exactly: in whole cents
/// where that settles it, else to the last fraction.
double roundingToSettle(double due, double paid);
