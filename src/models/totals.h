#pragma once

/// A sum of money at one tax rate. It is kept exact, and rounded only to be shown.
struct Totals {
    double net = 0, tax = 0, gross = 0;
    double rate = 0;         ///< percent
    bool inclusive = false;  ///< the amount it was made of included the tax

    static Totals of(bool inclusive, double amount, double rate);
    /// As papers, screens and books show it: one of net and tax is the rest, so that both always add up to the
    /// total. 10.02 and 25 % are 12.53, of which 2.51 is tax.
    Totals rounded(int decimals) const;
    bool operator==(const Totals&) const = default;
};

/// What the lines of a document add up to.
template <class Lines>
double lineSumOf(const Lines& lines) {
    double sum = 0;
    for (const auto& line : lines) sum += line.qty * line.unitPrice;
    return sum;
}
