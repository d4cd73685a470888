#pragma once
#include <QString>

/// By this two barcodes are the same; empty for none. Scanners put zeros before an American one, and spreadsheets drop them.
QString barcodeKey(const QString& typed);
