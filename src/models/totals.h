#pragma once
#include "util/numbers.h"
#include "util/sum.h"

/// A sum of money at one tax rate, exact until it is rounded.
struct Totals {
    double net = 0, tax = 0, gross = 0;
    double rate = 0;         ///< percent
    bool inclusive = false;  ///< the amount it was made of included the tax

    static Totals of(bool inclusive, double amount, double rate);
    /// As it is owed and stands on papers, screens and in the books: one of net and tax is the rest, so that both always add up
    /// to the total. 10.02 and 25 % are 12.53, of which 2.51 is tax.
    Totals rounded(int decimals) const;
    bool operator==(const Totals&) const = default;
};

/// What the lines of a document add up to.
template <class Lines>
double lineSumOf(const Lines& lines) {
    return sumOf(lines, [](const auto& line) { return line.qty * line.unitPrice; });
}

/// What the lines lack to the document's total when each is printed rounded: twice 0.125 is 0.25, not 0.26.
template <class Lines>
double lineRoundingOf(const Lines& lines, const Totals& exact, int decimals) {
    const Totals total = exact.rounded(decimals);
    double rest = total.inclusive ? total.gross : total.net;
    for (const auto& line : lines) rest -= roundTo(line.qty * line.unitPrice, decimals);
    return roundTo(rest, decimals);
}
