#include "ui/shared/score_ring.h"

#include "models/format.h"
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

static View ring(std::optional<int> percent, QColor ink, int size, const QString& figure, const QString& caption = {}) {
    const auto paint = [=](QPainter& painter, QSizeF) {
        const double stroke = size / 11.0;
        const QRectF whole(0, 0, size, size), ring = whole.adjusted(stroke / 2, stroke / 2, -stroke / 2, -stroke / 2);
        painter.setPen(QPen(color::line, stroke));
        painter.drawEllipse(ring);
        painter.setPen(QPen(ink, stroke, Qt::SolidLine, Qt::RoundCap));
        if (percent.value_or(0) > 0) painter.drawArc(ring, 90 * 16, -qRound(3.6 * 16 * qMin(*percent, 100)));
        // The ring stays as large as it is, whatever size texts have and however many letters a language needs.
        const auto write = [&](const QString& text, double height, double below) {
            QFont font = fontOf(type::label.sized(height * size / textScale()));
            font.setWeight(QFont::ExtraBold);
            const double wide = QFontMetricsF(font).horizontalAdvance(text), most = 0.64 * size;
            if (wide > most) font.setPixelSize(int(font.pixelSize() * most / wide));
            painter.setFont(font);
            painter.drawText(whole.translated(0, below * size), Qt::AlignCenter, text);
        };
        if (caption.isEmpty()) return write(figure, 0.3, 0);
        write(figure, 0.23, -0.07);
        painter.setPen(color::dim);
        write(caption, 0.1, 0.15);
    };
    return Canvas{{size, size}, paint}.width(size).height(size).name((caption + ' ' + figure).trimmed());
}

View scoreRing(std::optional<int> score, int size) {
    return ring(score, scoreColor(score), size, score ? QString::number(*score) : QStringLiteral("–"));
}

View percentRing(std::optional<int> percent, QColor ink, const QString& caption) {
    return ring(percent, ink, 86, percent ? fmtPercent(*percent) : QStringLiteral("–"), caption);
}

}  // namespace ui
