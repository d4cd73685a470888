#include "ui/shared/thumbnail.h"

#include <QBuffer>
#include <QFile>
#include <QImageReader>
#include <QPainterPath>

#include "util/worker.h"

namespace ui {

QImage onPaper(const QImage& picture) {
    if (!picture.hasAlphaChannel()) return picture;
    QImage paper(picture.size(), QImage::Format_RGB32);
    paper.fill(Qt::white);
    QPainter(&paper).drawImage(0, 0, picture);
    return paper;
}

QImage readPhoto(const QString& file) {
    QImageReader reader(file);
    reader.setAutoTransform(true);
    reader.setDecideFormatFromContent(true);
    return onPaper(reader.read());
}

QByteArray thumbnailOf(QIODevice& photo, int width) {
    QImageReader reader(&photo);
    reader.setAutoTransform(true);
    const QSize size = reader.size();
    if (size.width() > width) reader.setScaledSize({width, qMax(1, size.height() * width / size.width())});
    QByteArray bytes;
    QBuffer target(&bytes);
    onPaper(reader.read()).save(&target, "JPG", 85);
    return bytes;
}

void ThumbnailWidget::load(const QString& file) {
    const bool exists = QFile::exists(file);
    if (std::exchange(m_file, file) == file && m_exists == exists) return;
    m_exists = exists;
    m_picture.reset();
    read(file);
}

Flow ThumbnailWidget::read(QString file) {
    const QImage picture = co_await onWorker([file] {
        QFile photo(file);
        return photo.open(QIODevice::ReadOnly) ? QImage::fromData(thumbnailOf(photo, 480)) : QImage();
    });
    if (m_file != file) co_return;
    m_picture = picture;
    update();
}

void ThumbnailWidget::paintEvent(QPaintEvent*) {
    constexpr int radius = 10;
    QPainter painter(this);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    drawSurface(painter, rect(), radius, color::input);
    if (!m_picture) return;
    if (m_picture->isNull()) {
        QRectF place(0, 0, 28, 28);
        place.moveCenter(QRectF(rect()).center());
        return drawIcon(painter, place, "broken_image", color::faint);
    }
    QPainterPath outline;
    outline.addRoundedRect(rect(), radius, radius);
    painter.setClipPath(outline);
    QRectF area({}, QSizeF(m_picture->size()).scaled(size(), Qt::KeepAspectRatioByExpanding));
    area.moveCenter(QRectF(rect()).center());
    painter.drawImage(area, *m_picture);
}

}  // namespace ui
