#pragma once
#include "exchange/import_mapping.h"

// What the names of columns mean, in the languages of the program.

CustomerImport::Field customerFieldNamed(const QString& columnName);
StockImport::Field stockFieldNamed(const QString& columnName);
