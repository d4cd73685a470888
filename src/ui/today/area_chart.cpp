#include "ui/today/area_chart.h"

#include <QMouseEvent>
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

}  // namespace

void AreaChart::update(AreaChartWidget& w) const { w.show(*this); }

AreaChartWidget::AreaChartWidget() {
    setMouseTracking(true);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

void AreaChartWidget::show(const AreaChart& chart) {
    m_chart = chart;
    m_top = 0;
    for (const double value : chart.values + chart.comparison) m_top = qMax(m_top, value);
    if (m_hovered >= chart.values.size()) m_hovered.reset();
    setAccessibleName(chart.title);
    update();
}

bool AreaChartWidget::isEmpty() const {
    return std::ranges::all_of(m_chart.values, [](double value) { return value == 0; });
}

QList<QPointF> AreaChartWidget::pointsOf(const QList<double>& values) const {
    const double scale = m_top > 0 ? m_top : 1, step = values.size() > 1 ? (width() - 2 * side) / double(values.size() - 1) : 0;
    QList<QPointF> points;
    for (const double value : values)
        points << QPointF(side + double(points.size()) * step,
                          above + (1 - qMax(0.0, value) / scale) * (height() - above - below));
    return points;
}

// ---- the pointer -------------------------------------------------------------------------------

void AreaChartWidget::point(const QMouseEvent* event) {
    const qsizetype last = m_chart.values.size() - 1;
    if (last < 0 || width() <= 2 * side) return;
    const double day = (event->position().x() - side) / (width() - 2 * side) * double(last);
    hover(qBound<qsizetype>(0, qRound64(day), last));
}

void AreaChartWidget::hover(std::optional<qsizetype> day) {
    if (std::exchange(m_hovered, day) != day) update();
}

// ---- painting ------------------------------------------------------------------------------------

void AreaChartWidget::paintEvent(QPaintEvent*) {
    if (m_chart.values.isEmpty()) return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    for (const double y : {above, above + (height() - above - below) / 2})
        painter.fillRect(QRectF(0, int(y), width(), 1), argb(0x12FFFFFF));
    paintLines(painter);
    paintTexts(painter);
    if (m_hovered && !isEmpty()) paintHovered(painter);
}

void AreaChartWidget::paintLines(QPainter& painter) const {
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
    area.lineTo(points.last().x(), height());
    area.lineTo(points.first().x(), height());
    area.closeSubpath();
    QLinearGradient fill(0, 0, 0, height());
    fill.setColorAt(0, faded(color::accentSoft, 0.35));
    fill.setColorAt(1, faded(color::accentSoft, 0));
    painter.fillPath(area, fill);
    painter.strokePath(line, QPen(color::seed, 2.2, Qt::SolidLine, Qt::RoundCap));
    painter.setPen(Qt::NoPen);
    painter.setBrush(color::seed);
    painter.drawEllipse(points.last(), 4, 4);
}

void AreaChartWidget::paintTexts(QPainter& painter) const {
    painter.setPen(color::dim);
    if (isEmpty()) {
        painter.setFont(fontOf(type::small));
        painter.drawText(rect(), Qt::AlignCenter | Qt::TextWordWrap, m_chart.emptyText);
    } else {
        painter.setFont(fontOf(type::small.sized(11)));
        painter.drawText(QRectF(0, 0, width(), above - 2), Qt::AlignLeft | Qt::AlignBottom, m_chart.valueText(m_top));
    }
}

void AreaChartWidget::paintHovered(QPainter& painter) const {
    const QPointF at = pointsOf(m_chart.values)[*m_hovered];
    painter.fillRect(QRectF(at.x() - 0.5, above, 1, height() - above), argb(0x33FFFFFF));
    painter.setPen(Qt::NoPen);
    painter.setBrush(color::text);
    painter.drawEllipse(at, 5, 5);
    painter.setBrush(color::seed);
    painter.drawEllipse(at, 3, 3);

    const QFont face = fontOf(type::small.sized(12));
    const QFontMetrics metrics(face);
    const QString text = m_chart.dayText(int(*m_hovered)) + " · " + m_chart.valueText(m_chart.values[*m_hovered]);
    const double wide = qMin<double>(width(), qMax(140, metrics.horizontalAdvance(text) + 20));
    const QRectF box(qBound(0.0, at.x() - wide / 2, width() - wide), 0, wide, metrics.height() + 8);
    drawSurface(painter, box, 8, argb(0xF01B1C20), color::line);
    painter.setFont(face);
    painter.setPen(color::text);
    painter.drawText(box, Qt::AlignCenter, metrics.elidedText(text, Qt::ElideRight, int(wide) - 16));
}

}  // namespace ui
