#include "ui/bench/markup.h"

#include "support/pictures.h"

namespace {

class MarkupTest : public testing::Test {
protected:
    static QImage labelled(QSize size, const QString& text, QPointF at) {
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(Qt::darkGreen);
        QPainter painter(&picture);
        ui::paintMarks(painter, size, {{.from = at, .text = text}});
        return picture;
    }
    static qsizetype inkIn(const QImage& picture) {
        qsizetype ink = 0;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x) ink += picture.pixelColor(x, y) != QColor(Qt::darkGreen);
        return ink;
    }
};

/// However its words fall, a text is shortened once.
TEST_F(MarkupTest, aLongTextFitsOnAPictureOfAnySize) {
    for (int width = 20; width <= 900; ++width)
        labelled({width, width * 4 / 3}, "U2700 is here measured is ground ground replaced coil coil coil under", {0.1, 0.1});
}

TEST_F(MarkupTest, aTextAtTheEdgeStaysWithinThePicture) {
    const QSize size(1440, 1080);
    const QString text = "U2700 is here measured is ground ground replaced coil coil coil under";
    const QImage inside = labelled(size, text, {0.1, 0.1}), atEdge = labelled(size, text, {0.99, 0.99});
    inside.save(TEST_OUTPUT "/markup_label.png");
    EXPECT_GT(inkIn(inside), 1000);
    EXPECT_NEAR(double(inkIn(atEdge)), double(inkIn(inside)), 0.01 * double(inkIn(inside)));
}

}  // namespace
