#include "models/money.h"

#include <cmath>

#include "util/numbers.h"

bool sameMoney(double a, double b) { return std::abs(a - b) <= MoneyTolerance; }

double leftToPay(double amount, int decimals) {
    const double half = std::pow(10, -decimals) / 2;
    return std::abs(amount) <= half + 1e-9 ? 0 : roundTo(amount, decimals);
}

double roundCash(double amount, double step) { return step > 0 ? round2(std::round(amount / step) * step) : amount; }
