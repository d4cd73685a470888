#include "ui/shared/thumbnail.h"

#include <QBuffer>
#include <QImageReader>

namespace ui {

QByteArray thumbnailOf(QIODevice& photo, int width) {
    QImageReader reader(&photo);
    reader.setAutoTransform(true);
    const QSize size = reader.size();
    if (size.width() > width) reader.setScaledSize({width, qMax(1, size.height() * width / size.width())});
    QByteArray bytes;
    QBuffer target(&bytes);
    reader.read().save(&target, "JPG", 85);
    return bytes;
}

}  // namespace ui
