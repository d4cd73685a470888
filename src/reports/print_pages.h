#pragma once
#include "reports/page/document.h"

class QPrinter;

void preparePrinter(QPrinter& printer, const page::Paper& paper);

/// Prints a document at its own size, or smaller where the paper is smaller. What is made for a
/// roll keeps its size and goes on over as many sheets as it needs.
void printPages(QPrinter& printer, const page::Document& document, page::Paper::Flow flow);
