#pragma once
#include <QImage>

#include "reports/page/block.h"

namespace page {

/// The whole picture in a frame of this size; no picture leaves no trace.
class Picture : public Block {
public:
    Picture(const QImage& image, QSizeF frame);
};

/// Reads a picture no finer than a frame of this size can show in print; a null image if it cannot be read.
QImage readPicture(const QString& path, QSizeF frame);

/// A QR code of exactly this data, without a margin; nothing when it cannot hold the data.
class QrCode : public Block {
public:
    enum Correction { Low, Medium };
    QrCode(const QString& data, double size, Correction correction = Low);
};

/// The bars of a code, as wide as the place they get; nothing when they cannot hold the data.
class Barcode : public Block {
public:
    enum Kind { Code128, Ean13 };
    Barcode(const QString& data, double height, Kind kind = Code128);
};

}  // namespace page
