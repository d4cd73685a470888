#pragma once
#include "exchange/table_reader.h"

/// Why a file is no table; an English source text.
struct UnreadableTable {
    const char* reason;
};

/// The first sheet of an Excel workbook. Throws UnreadableTable.
Table readXlsx(const QByteArray& bytes);
