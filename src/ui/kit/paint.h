#pragma once
#include <QColor>
#include <QPainter>
#include <QPixmap>
#include <QString>
#include <QVariantAnimation>
#include <QWidget>
#include <functional>

/// What the elements paint with.
namespace ui {

/// An icon of the Material set by its name, centred in the square.
void drawIcon(QPainter& painter, const QRectF& area, const QString& name, const QColor& color);

/// A filled rounded rectangle with a 1 px border inside its outline.
void drawSurface(QPainter& painter, const QRectF& area, double radius, const QBrush& fill, const QColor& border = {});
void drawFocusRing(QPainter& painter, const QRectF& area, double radius);

/// The glass background of the widget's window, painted where the widget lies.
void drawGlassWorld(QPainter& painter, const QWidget& widget);

/// One line of the widget's. Where room is short it is set smaller, down to this part of its size, before any of it is left
/// out, which the widget's tooltip then tells.
void drawLine(QPainter& painter, QWidget& widget, const QRectF& room, const QString& text, const struct Type& type,
              const QColor& color, Qt::Alignment align = Qt::AlignCenter, double smallest = 1);
/// The widget shows only a part of this text; empty: all of it.
void noteCut(QWidget& widget, const QString& whole);
QString cutText(const QWidget& widget);

constexpr int shadowReach = 120;  // nothing of a shadow is painted farther out than this
/// The soft shadow of a panel; a small one has none. It must not show within panels.
void drawPanelShadow(QPainter& painter, const QRect& panel);
/// The pixels within a rounded outline.
QRegion roundedRegion(const QRect& area, int radius);

/// Keeps what `paint` draws for a size, so that the next time it is only copied.
/// The key names everything the picture depends on beside its size.
void drawCached(QPainter& painter, QSize size, quint64 key, const std::function<void(QPainter&)>& paint);

/// A number that glides to its target and repaints its widget on the way.
class Glide {
public:
    explicit Glide(QWidget& widget, int ms = 160) : m_widget(widget), m_ms(ms) {}
    void to(double target);
    void jump(double target);
    double value() const { return m_value; }
    operator double() const { return m_value; }

private:
    QWidget& m_widget;
    int m_ms;
    double m_value = 0, m_target = 0;
    QVariantAnimation* m_animation = nullptr;
};

}  // namespace ui
