#include "models/money.h"

#include "util/numbers.h"

double leftToPay(double amount, int decimals) {
    const double half = std::pow(10, -decimals) / 2;
    return std::abs(amount) <= half + 1e-9 ? 0 : roundTo(amount, decimals);
}

double CashTaken::change() const { return received ? round2(*received - due) : 0; }

double roundCash(double amount, double step) { return step > 0 ? round2(roundTo(amount / step, 0) * step) : amount; }
