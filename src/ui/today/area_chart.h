#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// A row of days as a smooth area, with an earlier row as a dashed line behind it.
/// The pointer shows the value of a day.
struct AreaChart {
    QString title;             ///< for screen readers
    QList<double> values;      ///< below 0 is drawn as 0
    QList<double> comparison;  ///< drawn only when it is as long
    QString emptyText;         ///< over the chart while all values are 0
    std::function<QString(double)> valueText;
    std::function<QString(int)> dayText;
    UI_ELEMENT(class AreaChartWidget)
};

class AreaChartWidget : public QWidget {
public:
    AreaChartWidget();
    void show(const AreaChart& chart);
    QSize sizeHint() const override { return {240, 110}; }

protected:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override { point(event); }
    void mouseMoveEvent(QMouseEvent* event) override { point(event); }
    void leaveEvent(QEvent*) override { hover({}); }

private:
    QList<QPointF> pointsOf(const QList<double>& values) const;
    bool isEmpty() const;
    void point(const QMouseEvent* event);
    void hover(std::optional<qsizetype> day);
    void paintLines(QPainter& painter) const;
    void paintHovered(QPainter& painter) const;
    void paintTexts(QPainter& painter) const;

    AreaChart m_chart;
    double m_top = 1;  ///< the value at the upper line
    std::optional<qsizetype> m_hovered;
};

}  // namespace ui
