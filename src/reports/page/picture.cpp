#include "reports/page/picture.h"

#include <ZXing/BitMatrix.h>
#include <ZXing/MultiFormatWriter.h>

#include <QImageReader>
#include <QPainterPath>
#include <algorithm>

namespace page {
namespace {

/// Finer than this no printer of a shop shows a photo.
constexpr double kPrintDpi = 220;

/// Whatever keeps its shape: narrower than it wants to be, it gets lower too.
class ScaledNode : public Node {
public:
    explicit ScaledNode(QSizeF size) : m_size(size) {}
    double naturalWidth() const override { return m_size.width(); }

protected:
    QSizeF sizeFor(double width) const { return width < m_size.width() ? m_size * (width / m_size.width()) : m_size; }

private:
    QSizeF m_size;
};

class PictureLaid : public Laid {
public:
    PictureLaid(QImage image, QSizeF frame) : Laid(frame.height()), m_image(std::move(image)), m_frame(frame) {}
    void paint(QPainter& painter, QPointF at) const override {
        QRectF target({}, QSizeF(m_image.size()).scaled(m_frame, Qt::KeepAspectRatio));
        target.moveCenter(QRectF(at, m_frame).center());
        painter.drawImage(target, m_image);
    }

private:
    QImage m_image;
    QSizeF m_frame;
};

class PictureNode : public ScaledNode {
public:
    PictureNode(QImage image, QSizeF frame) : ScaledNode(frame), m_image(std::move(image)) {}
    LaidPtr lay(double width) const override { return std::make_shared<PictureLaid>(m_image, sizeFor(width)); }

private:
    QImage m_image;
};

/// The dark modules of a code as one shape, a unit each, so that no seams show between them.
QPainterPath shapeOf(const ZXing::BitMatrix& modules) {
    QPainterPath shape;
    shape.setFillRule(Qt::WindingFill);
    for (int y = 0; y < modules.height(); ++y)
        for (int x = 0; x < modules.width(); ++x) {
            const int start = x;
            while (x < modules.width() && modules.get(x, y)) ++x;
            if (x > start) shape.addRect(start, y, x - start, 1);
        }
    return shape;
}

/// Makes the block of a code; nothing when the kind of code cannot hold the data.
template <class CodeNode>
std::shared_ptr<Node> codeNode(const QString& data, double size, ZXing::BarcodeFormat format, int correction = -1) {
    ZXing::MultiFormatWriter writer(format);
    writer.setMargin(0).setEccLevel(correction);
    const bool ascii = std::ranges::all_of(data, [](QChar c) { return c.unicode() < 128; });
    if (format != ZXing::BarcodeFormat::QRCode) {
        // The writer takes some letters beyond ASCII for commands to the scanner.
        if (!ascii) return nullptr;
    } else if (!ascii) {
        // Named only where it matters: some scanners print its number before the text.
        writer.setEncoding(ZXing::CharacterSet::UTF8);
    }
    try {
        return std::make_shared<CodeNode>(writer.encode(data.toStdWString(), 0, 0), size);
    } catch (const std::exception&) {
        return nullptr;
    }
}

class CodeLaid : public Laid {
public:
    CodeLaid(QPainterPath shape, QSizeF modules, QSizeF size)
        : Laid(size.height()), m_shape(std::move(shape)), m_modules(modules), m_size(size) {}
    void paint(QPainter& painter, QPointF at) const override {
        painter.save();
        painter.translate(at);
        painter.scale(m_size.width() / m_modules.width(), m_size.height() / m_modules.height());
        painter.fillPath(m_shape, Qt::black);
        painter.restore();
    }

private:
    QPainterPath m_shape;
    QSizeF m_modules, m_size;
};

class QrNode : public ScaledNode {
public:
    QrNode(const ZXing::BitMatrix& modules, double size)
        : ScaledNode({size, size}), m_shape(shapeOf(modules)), m_modules(modules.width(), modules.height()) {}
    LaidPtr lay(double width) const override { return std::make_shared<CodeLaid>(m_shape, m_modules, sizeFor(width)); }

private:
    QPainterPath m_shape;
    QSizeF m_modules;
};

class BarcodeNode : public Node {
public:
    BarcodeNode(const ZXing::BitMatrix& modules, double height)
        : m_shape(shapeOf(modules)), m_modules(modules.width(), modules.height()), m_height(height) {}
    LaidPtr lay(double width) const override { return std::make_shared<CodeLaid>(m_shape, m_modules, QSizeF(width, m_height)); }
    double naturalWidth() const override { return m_modules.width(); }

private:
    QPainterPath m_shape;
    QSizeF m_modules;
    double m_height;
};

}  // namespace

Picture::Picture(const QImage& image, QSizeF frame)
    : Block(image.isNull() ? nullptr : std::make_shared<PictureNode>(image, frame)) {}

QImage readPicture(const QString& path, QSizeF frame) {
    QImageReader reader(path);
    reader.setAutoTransform(true);
    // A phone's photo is turned only after it has been scaled.
    if (reader.transformation() & QImageIOHandler::TransformationRotate90) frame.transpose();
    const QSize full = reader.size();
    const QSize needed = full.scaled((frame * (kPrintDpi / 72)).toSize(), Qt::KeepAspectRatio);
    // Qt scales a picture of two colours, as many a logo is, to black and white dots.
    const bool isTwoColoured = reader.imageFormat() == QImage::Format_Mono;
    if (full.isValid() && needed.width() < full.width() && !isTwoColoured) reader.setScaledSize(needed);
    QImage picture = reader.read();
    if (isTwoColoured) picture.convertTo(QImage::Format_ARGB32);
    return picture;
}

// The levels are those of the library's scale from 0 to 8.
QrCode::QrCode(const QString& data, double size, Correction correction)
    : Block(codeNode<QrNode>(data, size, ZXing::BarcodeFormat::QRCode, correction == Low ? 1 : 4)) {}

Barcode::Barcode(const QString& data, double height, Kind kind)
    : Block(codeNode<BarcodeNode>(data, height, kind == Ean13 ? ZXing::BarcodeFormat::EAN13 : ZXing::BarcodeFormat::Code128)) {}

}  // namespace page
