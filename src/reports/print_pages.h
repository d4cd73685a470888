#pragma once
#include "reports/page/document.h"

class QPdfDocument;
class QPrinter;

void preparePrinter(QPrinter& printer, const page::Paper& paper);

/// Prints a PDF at its own size, or smaller where the paper is smaller. What is made for a
/// roll keeps its size and goes on over as many sheets as it needs.
void printPages(QPrinter& printer, QPdfDocument& pdf, page::Paper::Flow flow);
