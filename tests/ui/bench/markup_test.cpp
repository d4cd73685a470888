#include "ui/bench/markup.h"

#include "support/chance.h"
#include "support/pictures.h"

namespace {

class MarkupTest : public testing::Test, protected Chance {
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

TEST_F(MarkupTest, everyTextFitsOnEveryPicture) {
    constexpr int tries = 300;
    for (int i = 0; i < tries; ++i) {
        QString text;
        for (int words = 1 + below(20); words > 0; --words)
            text += oneOf<const char*>({"coil ", "ground ", "U2700 ", "is ", "Kurzschlussprüfung ", "短路", "WWWWWWWWWWWWWWWWWWWWWW", "\u0301"});
        labelled({1 + below(2560), 1 + below(400)}, text, {below(101) / 100.0, below(101) / 100.0});
    }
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
