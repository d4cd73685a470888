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
    drawLine(painter, *this, rect(), m_text.text, m_text.type, m_text.color, m_text.textAlign | Qt::AlignVCenter, 0);
}

}  // namespace ui
