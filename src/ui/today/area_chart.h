#pragma once
#include "ui/kit/kit.h"

namespace ui {

struct AreaChartWidget : CanvasWidget {
    AreaChartWidget() { setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed); }
    std::optional<qsizetype> pointedAt;  ///< the day
};
/// A row of days as a smooth area, with an earlier row as a dashed line behind it.
/// The pointer shows the value of a day.
struct AreaChart {
    QString title;             ///< for screen readers
    QList<double> values;      ///< below 0 is drawn as 0
    QList<double> comparison;  ///< drawn only when it is as long
    QString emptyText;         ///< over the chart while all values are 0
    std::function<QString(double)> valueText;
    std::function<QString(int)> dayText;
    UI_ELEMENT(AreaChartWidget)
};

}  // namespace ui
