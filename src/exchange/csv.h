#pragma once
#include <QStringList>

// Tables for the spreadsheet programs of the shop's country: separator and decimal mark follow its number style.

/// The whole text of a CSV file. What a spreadsheet program would run as a formula is marked as text.
QString toCsv(const QList<QStringList>& rows);

/// An amount with exactly so many decimals, rounded as on screens and paper, without grouping.
QString csvNum(double value, int decimals = 2);
/// A rate, quantity or price of one with at least so many decimals, and as many more as it has.
QString csvExact(double value, int decimals);
/// A quantity: "2", "1.50", "0.125".
QString csvQuantity(double value);
