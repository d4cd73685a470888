#include "models/money.h"

#include <cmath>

#include "util/numbers.h"

bool sameMoney(double a, double b) { return std::abs(a - b) <= MoneyTolerance; }

bool isAllOf(double due, double amount, int decimals) {
    return sameMoney(amount, due) || sameMoney(amount, roundTo(due, decimals));
}

double roundCash(double amount, double step) { return step > 0 ? round2(std::round(amount / step) * step) : amount; }

double roundingToSettle(double due, double paid) {
    const double exact = due - paid, cents = round2(exact);
    // What whole cents leave over must stay well below what counts as owed.
    return std::abs(exact - cents) <= MoneyTolerance / 2 ? cents : exact;
}
