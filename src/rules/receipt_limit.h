#pragma once
#include <QString>

/// Up to this total, with tax, a receipt need not tell who buys. A business gets back the tax of a dearer one only if it names
/// them with their address and number. In the country's currency; 0 where every receipt has to.
double receiptLimitIn(const QString& countryCode);
