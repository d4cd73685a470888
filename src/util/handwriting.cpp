#include "util/handwriting.h"

#include <algorithm>

namespace {

/// Where the picture isn't as empty as its corner.
QRect inkOf(const QImage& picture) {
    QRect ink;
    const QRgb paper = picture.pixel(0, 0);
    for (int y = 0; y < picture.height(); ++y) {
        const auto* line = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
        const auto isInk = [paper](QRgb pixel) { return pixel != paper; };
        const auto* end = line + picture.width();
        const auto* first = std::find_if(line, end, isInk);
        if (first == end) continue;
        const auto* last = std::find_if(std::reverse_iterator(end), std::reverse_iterator(first), isInk).base();
        ink |= QRect(QPoint(int(first - line), y), QPoint(int(last - line) - 1, y));
    }
    return ink;
}

}  // namespace

QImage handwritingOn(const QImage& pad) {
    if (pad.isNull()) return pad;
    const QImage picture = pad.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    QRect ink = inkOf(picture);
    if (const int lacks = 100 - ink.height(); lacks > 0) ink.adjust(0, -lacks / 2, 0, lacks / 2);
    return picture.copy(ink);
}
