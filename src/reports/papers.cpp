#include "reports/papers.h"

#include <algorithm>

using page::mm;

namespace {

constexpr double kLabelMargin = mm(2), kPrintMargin = mm(20), kRollMargin = mm(5);

}  // namespace

page::Paper labelPaper(LabelSize size) {
    const SizeMm label = sizeMm(size);
    return {.size = {mm(label.width), mm(label.height)},
            .margins = {kLabelMargin, kLabelMargin, kLabelMargin, kLabelMargin},
            .flow = page::Paper::OneLabel};
}

double labelScale(LabelSize size) { return std::clamp(sizeMm(size).height / 29, 0.8, 1.8); }

page::Paper printA4() { return page::a4({kPrintMargin, kPrintMargin, kPrintMargin, kPrintMargin}); }

page::Paper receiptPrintFormat(ReceiptFormat format) {
    if (format == ReceiptFormat::a4) return printA4();
    // The narrow roll of 58 mm is printed on 57.
    const double width = format == ReceiptFormat::roll58 ? 57 : 80;
    return {.size = {mm(width), mm(297)},
            .margins = {kRollMargin, kRollMargin, kRollMargin, kRollMargin},
            .flow = page::Paper::Endless};
}
