#pragma once
#include "exchange/table_reader.h"
#include "l10n/l10n.h"

// What any table may hold. Cells behind the last column are left out; empty ones between others count too.
constexpr int kMostColumns = 16384;  ///< of a sheet, A to XFD
constexpr qsizetype kMostCells = 5'000'000;
constexpr qsizetype kMostLetters = 50'000'000;  ///< of all cells; a workbook can name one long text in each
constexpr const char* kTooLargeTable = TL_TEXT("The file is too large to import.");

/// Why a file is no table; an English source text.
struct UnreadableTable {
    const char* reason;
};

/// The first sheet of an Excel workbook. Throws UnreadableTable.
Table readXlsx(const QByteArray& bytes);
