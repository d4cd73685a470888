#include "ui/reports/charts.h"

#include <cmath>

#include "ui/shared/fitted_text.h"

namespace ui {
namespace {

/// What all bars of a chart have in common: the values at the upper and the lower edge.
struct Scale {
    double top = 0, bottom = 0;

    explicit Scale(const QList<BarChart::Bar>& bars) {
        for (const BarChart::Bar& bar : bars) {
            if (std::isnan(bar.value)) continue;
            top = qMax(top, bar.value);
            bottom = qMin(bottom, bar.value);
        }
    }
    double yOf(double value, double height) const { return top > bottom ? (top - value) / (top - bottom) * height : height; }
};

class BarWidget : public Control {
public:
    BarWidget() { setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed); }
    void show(const struct BarSlot& slot);
    QSize sizeHint() const override { return {20, m_height}; }
    QSize minimumSizeHint() const override { return {4, m_height}; }

protected:
    void paintEvent(QPaintEvent*) override;

private:
    int m_height = 0;
    double m_value = 0;
    Scale m_scale{{}};
    QColor m_ink;
};

struct BarSlot {
    double value;
    Scale scale;
    QColor ink;
    bool selected;
    int barHeight;
    QString text;
    Action onClick;
    UI_ELEMENT(BarWidget)
};
void BarSlot::update(BarWidget& w) const { w.show(*this); }

void BarWidget::show(const BarSlot& slot) {
    if (std::exchange(m_height, slot.barHeight) != slot.barHeight) updateGeometry();
    m_value = std::isnan(slot.value) ? 0 : slot.value;
    m_scale = slot.scale;
    m_ink = faded(m_value < 0 ? color::error : slot.ink, slot.selected ? 1 : 0.55);
    setAccessibleName(slot.text);
    setToolTip(slot.text);
    setProperty("on", slot.selected);
    setAction(slot.onClick);
    update();
}

void BarWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    if (hover > 0) drawSurface(painter, rect(), 6, faded(argb(0x14FFFFFF), hover));
    const double room = height() - 1, zero = std::round(m_scale.yOf(0, room));
    painter.fillRect(QRectF(0, zero, width(), 1), color::line);
    if (m_value != 0) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(m_ink);
        const double end = m_scale.yOf(m_value, room);
        const QRectF bar =
            m_value > 0 ? QRectF(2.5, end, width() - 5, zero - end) : QRectF(2.5, zero + 1, width() - 5, end - zero);
        // Only the corners away from the zero line are round.
        painter.setClipRect(bar);
        painter.drawRoundedRect(bar.adjusted(0, m_value > 0 ? 0 : -4, 0, m_value > 0 ? 4 : 0), 4, 4);
        painter.setClipping(false);
    }
    if (showsFocus()) drawFocusRing(painter, rect(), 6);
}

}  // namespace

void BarChart::update(BarChartWidget& w) const {
    if (bars.isEmpty()) return Column{{Spacer{}.height(barHeight)}}.update(w);
    const Scale scale(bars);
    const qsizetype selected = qMin(w.selected.value_or(bars.size() - 1), bars.size() - 1);
    Views columns, labels;
    for (qsizetype i = 0; i < bars.size(); ++i) {
        const Bar& bar = bars[i];
        const auto select = [&w, i, chart = *this] {
            w.selected = i;
            chart.update(w);
        };
        columns.push_back(
            BarSlot{bar.value, scale, color, i == selected, barHeight, bar.title + ": " + format(bar.value), select}.expand());
        const QColor ink = i == selected ? color::text : color::dim;
        labels.push_back(Text{bar.label, type::small.sized(10.5), ink, 1, Qt::AlignHCenter}.expand());
    }
    const Bar& shown = bars[selected];
    Column{{Row{{oneLine(shown.title, type::small, color::dim).expand(), Text{format(shown.value), type::label.bold()}}},
            Row{std::move(columns), 0}.pad(0, 8, 0, 2), Row{std::move(labels), 0}},
           0}
        .update(w);
}

void BarList::update(ColumnWidget& w) const {
    const QList<Bar> shown = bars.first(qMin(limit, bars.size()));
    double scale = 0;
    for (const Bar& bar : shown) scale = qMax(scale, std::abs(bar.value));
    const auto line = [&](const Bar& bar) {
        const double part = qBound(0.02, scale > 0 ? std::abs(bar.value) / scale : 0, 1.0);
        const QColor ink = faded(bar.value < 0 ? color::error : color, 0.8);
        const auto paint = [part, ink](QPainter& painter, QSizeF size) {
            drawSurface(painter, QRectF(0, 0, size.width() * part, size.height()), 4, ink);
        };
        const auto caption = [&] { return oneLine(bar.caption, type::small.sized(12), color::dim); };
        return Row{{Column{{oneLine(bar.label), when(!bar.caption.isEmpty(), caption)}, 0}.expand(4),
                    Canvas{{10, 12}, paint, QVariantList{part, ink}}.height(12).expand(4),
                    FittedText{format(bar.value), type::label.bold(), color::text, Qt::AlignRight}.expand(3)},
                   12};
    };
    const auto more = [&] { return dim(::tr("and {n} more", {{"n", qlonglong(bars.size() - shown.size())}})); };
    Column{{each(shown, line), when(bars.size() > shown.size(), more)}, 8}.update(w);
}

}  // namespace ui
