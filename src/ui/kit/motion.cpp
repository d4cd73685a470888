#include "ui/kit/motion.h"

#include "ui/kit/theme.h"

namespace ui {
namespace {

/// Plays once over its whole parent.
class Moving : public QWidget {
protected:
    Moving(QWidget& over, int ms) : QWidget(&over), m_part(*this, ms) {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setGeometry(over.rect());
        show();
        raise();
        m_part.to(1);
    }
    void finishIfDone() {
        if (m_part >= 1) deleteLater();
    }
    Glide m_part;
};

class PageEntrance : public Moving {
public:
    PageEntrance(QWidget& page, QPixmap picture) : Moving(page, 200), m_picture(std::move(picture)) {
        setAttribute(Qt::WA_OpaquePaintEvent);
    }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        drawGlassWorld(painter, *this);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.setOpacity(m_part);
        const QPointF middle = QRectF(rect()).center();
        painter.translate(middle);
        painter.scale(0.96 + 0.04 * m_part, 0.96 + 0.04 * m_part);
        painter.drawPixmap(-middle, m_picture);
        finishIfDone();
    }

private:
    QPixmap m_picture;
};

class Departure : public Moving {
public:
    Departure(QWidget& window, QPixmap picture, QPoint at, QColor shade)
        : Moving(window, 120), m_picture(std::move(picture)), m_at(at), m_shade(shade) {}

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.fillRect(rect(), faded(m_shade, 1 - m_part));
        painter.setOpacity(1 - m_part);
        painter.drawPixmap(m_at + QPointF(0, 8 * m_part), m_picture);
        finishIfDone();
    }

private:
    QPixmap m_picture;
    QPoint m_at;
    QColor m_shade;
};

}  // namespace

void playPage(QWidget& page) {
    if (animated() && page.isVisible()) new PageEntrance(page, page.grab());
}

void playDeparture(QWidget& plate, QColor shade) {
    if (!animated() || !plate.isVisible()) return;
    new Departure(*plate.window(), plate.grab(), plate.mapTo(plate.window(), QPoint()), shade);
}

}  // namespace ui
