#pragma once
#include "models/enums.h"
#include "reports/page/document.h"

/// The sizes of paper that a shop prints on.
page::Paper labelPaper(LabelSize size);
/// How much larger than on a label of 29 mm texts are on this one.
double labelScale(LabelSize size);
/// What documents on A4 ask the printer for.
page::Paper printA4();
/// What the counter's documents ask the printer for. A roll is endless: the height is that of one sheet.
page::Paper receiptPrintFormat(ReceiptFormat format);
