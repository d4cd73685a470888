#include "ui/kit/feedback.h"

#include <QDateTime>
#include <QFontMetrics>

#include "ui/kit/text.h"

namespace ui {

void ProgressBar::update(ProgressWidget& w) const { w.show(part, false, thickness, color); }
void ProgressRing::update(ProgressWidget& w) const { w.show(part, true, size, color); }

void ProgressWidget::show(std::optional<double> part, bool ring, int size, QColor ink) {
    if (part) part = qBound(0.0, *part, 1.0);
    if (m_size != size || m_ring != ring) updateGeometry();
    m_part = part;
    m_ring = ring;
    m_size = size;
    m_ink = ink;
    setSizePolicy(ring ? QSizePolicy::Fixed : QSizePolicy::Preferred, QSizePolicy::Fixed);
    setAccessibleDescription(part ? QString::number(qRound(*part * 100)) + QLatin1Char('%') : QString());
    animate();
    update();
}

QSize ProgressWidget::sizeHint() const { return m_ring ? QSize(m_size, m_size) : QSize(160, m_size); }

namespace {
/// From 0 to 1 in 1.4 seconds.
double turnNow() { return animated() ? double(QDateTime::currentMSecsSinceEpoch() % 1400) / 1400 : 0.2; }
}  // namespace

void drawRing(QPainter& painter, const QRectF& area, std::optional<double> part, const QColor& ink) {
    const double stroke = qMax(2.0, area.width() / 9);
    const QRectF ring = area.adjusted(stroke / 2, stroke / 2, -stroke / 2, -stroke / 2);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(color::line, stroke));
    painter.drawEllipse(ring);
    painter.setPen(QPen(ink, stroke, Qt::SolidLine, Qt::RoundCap));
    const double start = part ? 90 : 90 - 360 * turnNow(), length = part ? 360 * *part : 90;
    if (length > 0) painter.drawArc(ring, qRound(start * 16), -qRound(length * 16));
}

/// Only a bar without a value moves, and only while it can be seen.
void ProgressWidget::animate() {
    const bool moves = !m_part && isVisible() && animated();
    if (moves && !m_timer) m_timer = startTimer(16);
    if (!moves && m_timer) killTimer(std::exchange(m_timer, 0));
}

void ProgressWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    if (m_ring) return drawRing(painter, QRectF(0, 0, m_size, m_size), m_part, m_ink);
    drawSurface(painter, rect(), m_size, color::line);
    const double turn = turnNow();
    const double from = m_part ? 0 : qMax(0.0, 1.4 * turn - 0.4), to = m_part ? *m_part : qMin(1.0, 1.4 * turn);
    if (to > from) drawSurface(painter, QRectF(from * width(), 0, (to - from) * width(), height()), m_size, m_ink);
}

// ---- badge -----------------------------------------------------------------------------

namespace {
struct DotWidget : QWidget {
    QString text;
    QColor fill;
    DotWidget() {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    }
    QSize sizeHint() const override {
        const QFontMetrics metrics(fontOf(type::tiny.sized(10)));
        const int height = metrics.height() + 3;
        return {qMax(height, metrics.horizontalAdvance(text) + 9), height};
    }
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        drawSurface(painter, rect(), 99, fill);
        drawLine(painter, *this, rect(), text, type::tiny.sized(10), fill.lightness() < 140 ? color::text : color::onLight);
    }
};
struct Dot {
    QString text;
    QColor fill;
    using Widget = DotWidget;
    void update(DotWidget& w) const {
        if (std::exchange(w.text, text) != text) w.updateGeometry();
        w.fill = fill;
        w.setAccessibleName(text);
        w.QWidget::update();
    }
};
}  // namespace

void Callout::update(CalloutWidget& w) const {
    w.color = color;
    w.box.setContentsMargins(14, 12, 14, 12);
    Row{{Icon{icon, 20, color}, Text{text}.expand()}, 12}.update(w);
}
void CalloutWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    drawSurface(painter, rect(), 12, faded(color, 0.12));
}

void Badge::update(StackWidget& w) const {
    w.setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred);
    Stack{{child, when(!text.isEmpty(), [&] { return View(Dot{text, color}).align(Qt::AlignTop | Qt::AlignRight); })}}.update(w);
}

}  // namespace ui
