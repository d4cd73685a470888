#pragma once
#include "ui/kit/kit.h"

/// Values as bars. They know nothing of money or months; what is below 0 is red.
namespace ui {

using ValueText = std::function<QString(double)>;

struct BarChartWidget : ColumnWidget {
    std::optional<qsizetype> selected;  // none: the last
};
/// Columns of which one is selected, with its value above them.
struct BarChart {
    struct Bar {
        QString label;  // below it
        QString title;  // the same in full
        double value;
    };
    QList<Bar> bars;
    ValueText format;
    QColor color = color::accentSoft;
    int barHeight = 170;
    UI_ELEMENT(BarChartWidget)
};

/// Ranked rows with their share of the largest one.
struct BarList {
    struct Bar {
        QString label, caption;
        double value;
    };
    QList<Bar> bars;
    ValueText format;
    QColor color = color::accentSoft;
    qsizetype limit = 12;
    UI_ELEMENT(ColumnWidget)
};

}  // namespace ui
