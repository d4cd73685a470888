#pragma once
#include "models/money.h"
#include "models/stock.h"

/// Whether somebody pays less for the line than the price list asks. What is counted in pieces is sold whole, and a tenth of
/// anything else is the least that anybody bills.
inline bool isDiscounted(const LineItem& line, const PriceItem& item, double listPrice) {
    const double least = item.stocked() ? 1 : 0.1;
    return isOwed(listPrice - line.unitPrice) || (line.qty > 0 && line.qty < least && isOwed(listPrice));
}
