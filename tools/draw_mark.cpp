#include <QImage>
#include <QPainter>
#include <QSvgRenderer>

// Draws the brand mark's picture for the program's resources: draw_mark mark.svg mark.png
int main(int, char** argv) {
    QSvgRenderer mark(QString::fromLocal8Bit(argv[1]));
    QImage picture(512, 512, QImage::Format_ARGB32);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    mark.render(&painter);
    painter.end();
    return mark.isValid() && picture.save(QString::fromLocal8Bit(argv[2])) ? 0 : 1;
}
