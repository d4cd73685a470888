#include "models/totals.h"

Totals Totals::of(bool inclusive, double amount, double rate) {
    if (inclusive) {
        const double net = rate > -100 ? amount / (1 + rate / 100) : amount;
        return {net, amount - net, amount, rate, inclusive};
    }
    const double tax = amount * rate / 100;
    return {amount, tax, amount + tax, rate, inclusive};
}
