#include "ui/shared/score_ring.h"

#include "rules/health_score.h"

namespace ui {

QColor scoreColor(std::optional<int> score) {
    if (!score) return color::dim;
    switch (HealthScore::levelOf(*score)) {
        case HealthLevel::excellent:
            return color::good;
        case HealthLevel::good:
            return color::accentSoft;
        case HealthLevel::fair:
            return color::warn;
        case HealthLevel::poor:
            break;
    }
    return color::error;
}

void ScoreRing::update(ScoreRingWidget& w) const {
    w.score = score;
    w.setAttribute(Qt::WA_TransparentForMouseEvents);
    w.setAccessibleName(score ? QString::number(*score) : QStringLiteral("–"));
    if (std::exchange(w.size, size) != size) w.updateGeometry();
    w.QWidget::update();
}
void ScoreRingWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const double stroke = size / 11.0;
    const QRectF ring = QRectF(0, 0, size, size).adjusted(stroke / 2, stroke / 2, -stroke / 2, -stroke / 2);
    painter.setPen(QPen(color::line, stroke));
    painter.drawEllipse(ring);
    const QColor ink = scoreColor(score);
    painter.setPen(QPen(ink, stroke, Qt::SolidLine, Qt::RoundCap));
    if (score.value_or(0) > 0) painter.drawArc(ring, 90 * 16, -qRound(360 * 16 * qMin(*score, 100) / 100.0));
    QFont number = fontOf(type::label.sized(0.3 * size / textScale()));
    number.setWeight(QFont::ExtraBold);
    painter.setFont(number);
    painter.drawText(rect(), Qt::AlignCenter, score ? QString::number(*score) : QStringLiteral("–"));
}

}  // namespace ui
