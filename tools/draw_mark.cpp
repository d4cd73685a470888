#include <QBuffer>
#include <QDataStream>
#include <QFile>
#include <QImage>
#include <QPainter>
#include <QSvgRenderer>

namespace {

QByteArray png(QSvgRenderer& mark, int size) {
    QImage picture(size, size, QImage::Format_ARGB32);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    mark.render(&painter);
    painter.end();
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    picture.save(&file, "PNG");
    return file.data();
}

/// Windows chooses the size that it needs.
QByteArray icon(QSvgRenderer& mark) {
    constexpr quint16 sizes[] = {16, 24, 32, 48, 64, 128, 256};
    QByteArray directory, pictures;
    QDataStream out(&directory, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out << quint16(0) << quint16(1) << quint16(std::size(sizes));
    for (const quint16 size : sizes) {
        const QByteArray picture = png(mark, size);
        const quint32 place = 6 + 16 * std::size(sizes) + pictures.size();
        out << quint8(size) << quint8(size) << quint16(0) << quint16(1) << quint16(32) << quint32(picture.size()) << place;
        pictures += picture;
    }
    return directory + pictures;
}

}  // namespace

// Draws the brand mark's picture for the program's resources, or its icon: draw_mark mark.svg mark.png|mark.ico
int main(int, char** argv) {
    QSvgRenderer mark(QString::fromLocal8Bit(argv[1]));
    QFile file(QString::fromLocal8Bit(argv[2]));
    if (!mark.isValid() || !file.open(QIODevice::WriteOnly)) return 1;
    const QByteArray picture = file.fileName().endsWith(".ico") ? icon(mark) : png(mark, 512);
    return file.write(picture) == picture.size() && file.flush() ? 0 : 1;
}
