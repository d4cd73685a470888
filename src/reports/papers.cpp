#include "reports/papers.h"

#include <algorithm>

using page::mm;

namespace {

constexpr double kLabelMargin = mm(2), kPrintMargin = mm(20);

}  // namespace

page::Paper labelPaper(LabelSize size) {
    const SizeMm label = sizeMm(size);
    return {.size = {mm(label.width), mm(label.height)},
            .margins = {kLabelMargin, kLabelMargin, kLabelMargin, kLabelMargin},
            .flow = page::Paper::OneLabel};
}

double labelScale(LabelSize size) { return std::clamp(sizeMm(size).height / 29, 0.8, 1.8); }

page::Paper printA4() { return page::a4({kPrintMargin, kPrintMargin, kPrintMargin, kPrintMargin}); }
