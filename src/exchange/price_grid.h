#pragma once
#include "exchange/table_reader.h"

struct PriceRows {
    Table table;
    int unpriced = 0;  ///< left out, as words stand there instead: "on request"
};

/// Many shops write their prices with the models down and the repairs across. Such a list comes out with a row for each
/// price, "iPhone 12; Screen; 129; Service"; any other table comes out as it is, but for the "Service" of repairs.
PriceRows pricesInRows(const Table& table);
