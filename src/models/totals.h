#pragma once

/// A sum of money at one tax rate. Nothing in it is rounded.
struct Totals {
    double net = 0, tax = 0, gross = 0;
    double rate = 0;         ///< percent
    bool inclusive = false;  ///< the amount it was made of included the tax

    static Totals of(bool inclusive, double amount, double rate);
    bool operator==(const Totals&) const = default;
};

/// What the lines of a document add up to.
template <class Lines>
double lineSumOf(const Lines& lines) {
    double sum = 0;
    for (const auto& line : lines) sum += line.qty * line.unitPrice;
    return sum;
}
