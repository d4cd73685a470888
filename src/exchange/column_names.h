#pragma once
#include "exchange/import_mapping.h"

// What a column holds by its heading, in the languages of the program.

template <class Field>
struct HeadingMatch {
    Field field = Field::ignore;
    int quality = 0;  ///< among columns with one field, the one with the highest is meant
};

HeadingMatch<CustomerImport::Field> customerFieldNamed(const QString& heading);
HeadingMatch<StockImport::Field> stockFieldNamed(const QString& heading);
