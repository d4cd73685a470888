#pragma once
#include "models/enums.h"
#include "reports/page/document.h"

/// The sizes of paper that a shop prints on.
page::Paper labelPaper(LabelSize size);
/// How much larger than on a label of 29 mm texts are on this one.
double labelScale(LabelSize size);
/// What documents on A4 ask the printer for.
page::Paper printA4();
