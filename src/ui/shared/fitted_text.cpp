#include "ui/shared/fitted_text.h"

#include <QEvent>
#include <QFontMetricsF>

namespace ui {

void FittedText::update(FittedTextWidget& w) const { w.show(*this); }

void FittedTextWidget::show(const FittedText& text) {
    m_text = text;
    setAccessibleName(text.text);
    updateGeometry();
    update();
}

QSize FittedTextWidget::sizeHint() const {
    const QFontMetricsF metrics(fontOf(m_text.type));
    return {int(metrics.horizontalAdvance(m_text.text)) + 2, int(metrics.height()) + 2};
}

void FittedTextWidget::changeEvent(QEvent* event) {
    if (event->type() == QEvent::FontChange) updateGeometry();
    QWidget::changeEvent(event);
}

void FittedTextWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    QFont font = fontOf(m_text.type);
    const double fit = (width() - 1) / qMax(1.0, QFontMetricsF(font).horizontalAdvance(m_text.text));
    if (fit < 1) font.setPixelSize(qMax(1, int(font.pixelSize() * fit)));
    painter.setFont(font);
    painter.setPen(m_text.color);
    painter.drawText(rect(), int(m_text.textAlign | Qt::AlignVCenter), m_text.text);
}

}  // namespace ui
