#pragma once
#include <QCoroTask>
#include <QStringList>

/// A table as the import reads it: rows of trimmed cells, which may differ in length. Blank rows are left out.
using Table = QList<QStringList>;

/// Cells as text; tab, ";" or "," between them, whichever makes the most regular table. Throws ShopFormatError.
Table parseCsv(QString text);

/// Reads a spreadsheet or CSV file on a worker. Throws ShopFormatError.
QCoro::Task<Table> readTable(QString fileName, QByteArray bytes);
