#pragma once
#include "exchange/table_reader.h"

/// Where a model or category stands once for all that belongs to it, in a merged cell or in a row of its own, each of these
/// rows comes out with it. Without it the batteries of all phones would be one.
Table withGroupsRepeated(Table table);
