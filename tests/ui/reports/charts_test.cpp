#include "ui/reports/charts.h"

#include "support/kit_driver.h"

using namespace ui;

namespace {

QString plain(double value) { return QString::number(value); }

class Shown : public Screen {
public:
    explicit Shown(View view) : m_view(std::move(view)) { drive::show(*this, {400, 300}); }
    /// The colours in the middle of a widget, from top to bottom.
    QList<QColor> columnOf(const QString& name) {
        const QImage picture = drive::find(*this, name)->grab().toImage();
        QList<QColor> colors;
        for (int y = 0; y < picture.height(); ++y) colors << picture.pixelColor(picture.width() / 2, y);
        return colors;
    }

private:
    View build() override { return m_view; }
    View m_view;
};

TEST(BarChart, barsStandOnAndHangBelowOneZeroLine) {
    Shown chart(BarChart{.bars = {{"01", "January", -20}, {"02", "February", 80}}, .format = plain, .barHeight = 101});
    const auto isRed = [](QColor color) { return color.red() > color.blue() + 40; };
    const auto isViolet = [](QColor color) { return color.blue() > color.red() + 40; };
    const QList<QColor> loss = chart.columnOf("January: -20"), gain = chart.columnOf("February: 80");
    EXPECT_EQ(std::ranges::count_if(loss, isRed), 20);
    EXPECT_TRUE(isRed(loss.last()) && !isRed(loss[79]));
    EXPECT_EQ(std::ranges::count_if(gain, isViolet), 80);
    EXPECT_TRUE(isViolet(gain[79]) && !isViolet(gain[81]));

    EXPECT_TRUE(drive::isOn(chart, "February: 80") && drive::shows(chart, "80"));
    drive::click(chart, "January: -20");
    EXPECT_TRUE(drive::isOn(chart, "January: -20") && drive::shows(chart, "-20"));
    chart.rebuild();
    drive::settle();
    EXPECT_TRUE(drive::isOn(chart, "January: -20"));
}

TEST(BarList, theFirstRowsAreShownAndTheRestCounted) {
    BarList list{.format = plain};
    for (int i = 0; i < 15; ++i) list.bars << BarList::Bar{"Row " + plain(i), {}, 100.0 - i};
    Shown shown(list);
    EXPECT_TRUE(drive::shows(shown, "Row 11") && drive::shows(shown, "and 3 more"));
    EXPECT_FALSE(drive::shows(shown, "Row 12"));
}

}  // namespace
