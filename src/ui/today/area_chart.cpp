#include "ui/today/area_chart.h"

#include <QPainterPath>

namespace ui {
namespace {

constexpr double above = 18, below = 5, side = 5;  // the space around the lines

/// It leaves and reaches each point horizontally, so it never rises above a value.
QPainterPath smooth(const QList<QPointF>& points) {
    QPainterPath path(points.first());
    for (qsizetype i = 1; i < points.size(); ++i) {
        const QPointF from = points[i - 1], to = points[i];
        const double middle = (from.x() + to.x()) / 2;
        path.cubicTo({middle, from.y()}, {middle, to.y()}, to);
    }
    return path;
}

/// The chart in the room that it has.
class Picture {
public:
    Picture(const AreaChart& chart, QSizeF size) : m_chart(chart), m_width(size.width()), m_height(size.height()) {
        for (const double value : chart.values + chart.comparison) m_top = qMax(m_top, value);
    }
    void paint(QPainter& painter, std::optional<qsizetype> day) const;

private:
    QList<QPointF> pointsOf(const QList<double>& values) const;
    void paintLines(QPainter& painter) const;
    void paintDay(QPainter& painter, qsizetype day) const;

    const AreaChart& m_chart;
    const double m_width, m_height;
    double m_top = 0;  // the value at the upper line
};

QList<QPointF> Picture::pointsOf(const QList<double>& values) const {
    const double scale = m_top > 0 ? m_top : 1, step = values.size() > 1 ? (m_width - 2 * side) / double(values.size() - 1) : 0;
    QList<QPointF> points;
    for (const double value : values)
        points << QPointF(side + double(points.size()) * step,
                          above + (1 - qMax(0.0, value) / scale) * (m_height - above - below));
    return points;
}

void Picture::paint(QPainter& painter, std::optional<qsizetype> day) const {
    for (const double y : {above, above + (m_height - above - below) / 2})
        painter.fillRect(QRectF(0, int(y), m_width, 1), argb(0x12FFFFFF));
    paintLines(painter);
    painter.setPen(color::dim);
    if (std::ranges::all_of(m_chart.values, [](double value) { return value == 0; })) {
        painter.setFont(fontOf(type::small));
        return painter.drawText(QRectF(0, 0, m_width, m_height), Qt::AlignCenter | Qt::TextWordWrap, m_chart.emptyText);
    }
    painter.setFont(fontOf(type::small.sized(11)));
    painter.drawText(QRectF(0, 0, m_width, above - 2), Qt::AlignLeft | Qt::AlignBottom, m_chart.valueText(m_top));
    if (day && *day < m_chart.values.size()) paintDay(painter, *day);
}

void Picture::paintLines(QPainter& painter) const {
    const bool compares = m_chart.comparison.size() == m_chart.values.size() &&
                          std::ranges::any_of(m_chart.comparison, [](double value) { return value > 0; });
    if (compares) {
        QPen dashes(argb(0x66FFFFFF), 1.4, Qt::CustomDashLine, Qt::FlatCap);
        dashes.setDashPattern({5 / 1.4, 4 / 1.4});  // in widths of the line
        painter.strokePath(smooth(pointsOf(m_chart.comparison)), dashes);
    }
    const QList<QPointF> points = pointsOf(m_chart.values);
    const QPainterPath line = smooth(points);
    QPainterPath area = line;
    area.lineTo(points.last().x(), m_height);
    area.lineTo(points.first().x(), m_height);
    area.closeSubpath();
    QLinearGradient fill(0, 0, 0, m_height);
    fill.setColorAt(0, faded(color::accentSoft, 0.35));
    fill.setColorAt(1, faded(color::accentSoft, 0));
    painter.fillPath(area, fill);
    painter.strokePath(line, QPen(color::seed, 2.2, Qt::SolidLine, Qt::RoundCap));
    painter.setPen(Qt::NoPen);
    painter.setBrush(color::seed);
    painter.drawEllipse(points.last(), 4, 4);
}

void Picture::paintDay(QPainter& painter, qsizetype day) const {
    const QPointF at = pointsOf(m_chart.values)[day];
    painter.fillRect(QRectF(at.x() - 0.5, above, 1, m_height - above), argb(0x33FFFFFF));
    painter.setPen(Qt::NoPen);
    painter.setBrush(color::text);
    painter.drawEllipse(at, 5, 5);
    painter.setBrush(color::seed);
    painter.drawEllipse(at, 3, 3);

    const QFont face = fontOf(type::small.sized(12));
    const QFontMetrics metrics(face);
    const QString text = m_chart.dayText(int(day)) + " · " + m_chart.valueText(m_chart.values[day]);
    const double wide = qMin<double>(m_width, qMax(140, metrics.horizontalAdvance(text) + 20));
    const QRectF box(qBound(0.0, at.x() - wide / 2, m_width - wide), 0, wide, metrics.height() + 8);
    drawSurface(painter, box, 8, argb(0xF01B1C20), color::line);
    painter.setFont(face);
    painter.setPen(color::text);
    painter.drawText(box, Qt::AlignCenter, metrics.elidedText(text, Qt::ElideRight, int(wide) - 16));
}

}  // namespace

void AreaChart::update(AreaChartWidget& w) const {
    const auto pointAt = [&w](std::optional<qsizetype> day) {
        if (std::exchange(w.pointedAt, day) != day) w.QWidget::update();
    };
    const auto point = [&w, pointAt, last = values.size() - 1](QPointF at) {
        const double day = (at.x() - side) / qMax(1.0, w.width() - 2 * side) * double(last);
        pointAt(qBound<qsizetype>(0, qRound64(day), last));
    };
    const auto paint = [&w, chart = *this](QPainter& painter, QSizeF size) {
        Picture(chart, size).paint(painter, w.pointedAt);
    };
    const auto leave = [pointAt] { pointAt({}); };
    Canvas{.size = {240, 110}, .paint = paint, .onPress = point, .onMove = point, .onLeave = leave}.update(w);
    w.setAccessibleName(title);
}

}  // namespace ui
