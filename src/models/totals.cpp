#include "models/totals.h"

#include "util/numbers.h"

Totals Totals::of(bool inclusive, double amount, double rate) {
    if (inclusive) {
        const double net = rate > -100 ? amount / (1 + rate / 100) : amount;
        return {net, amount - net, amount, rate, inclusive};
    }
    const double tax = amount * rate / 100;
    return {amount, tax, amount + tax, rate, inclusive};
}

Totals Totals::rounded(int decimals) const {
    const double total = roundTo(gross, decimals);
    if (inclusive) {
        const double ofTax = roundTo(tax, decimals);
        return {roundTo(total - ofTax, decimals), ofTax, total, rate, inclusive};
    }
    const double before = roundTo(net, decimals);
    return {before, roundTo(total - before, decimals), total, rate, inclusive};
}
