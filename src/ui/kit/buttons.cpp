#include "ui/kit/buttons.h"

#include <QAccessible>
#include <QFontMetrics>

#include "ui/kit/feedback.h"
#include "ui/kit/fields.h"
#include "ui/kit/text.h"

namespace ui {
namespace {

constexpr int iconSide = 20;
constexpr int iconGap = 8;

struct LookStyle {
    int inset;
    int minWidth;
    int minHeight;
};
LookStyle styleOf(ButtonLook look) {
    switch (look) {
        case ButtonLook::Filled:
            return {20, 64, 44};
        case ButtonLook::Outlined:
            return {18, 64, 44};
        case ButtonLook::Text:
            return {14, 48, 44};
        case ButtonLook::Icon:
            return {0, 40, 40};
    }
    return {};
}

}  // namespace

void ButtonWidget::show(ButtonLook look, const QString& label, const QString& icon, bool destructive, QColor ink) {
    const bool resized = m_look != look || text() != label || m_icon.isEmpty() != icon.isEmpty();
    m_look = look;
    m_icon = icon;
    m_destructive = destructive;
    m_ink = ink;
    setText(label);
    setAccessibleName(label);
    setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
    if (resized) updateGeometry();
    update();
}

QSize ButtonWidget::sizeHint() const {
    const LookStyle style = styleOf(m_look);
    if (m_look == ButtonLook::Icon) return {style.minWidth, style.minHeight};
    const QFontMetrics metrics(fontOf(type::label));
    const int icon = m_icon.isEmpty() ? 0 : iconSide + (text().isEmpty() ? 0 : iconGap);
    const int width = metrics.horizontalAdvance(text()) + 2 + icon + 2 * style.inset;
    return {qMax(style.minWidth, width), qMax(style.minHeight, metrics.height() + 26)};
}

QSize ButtonWidget::minimumSizeHint() const {
    const QSize hint = sizeHint();
    return {qMin(hint.width(), styleOf(m_look).minWidth), hint.height()};
}

void ButtonWidget::showWork(bool works) {
    Control::showWork(works);
    if (m_turning) killTimer(std::exchange(m_turning, 0));
    if (showsWork() && animated()) m_turning = startTimer(16);
}

/// Whoever presses "Save" has typed "19,15,50" by mistake: it would be saved as nothing.
bool ButtonWidget::mayStart() { return m_look != ButtonLook::Filled || m_destructive || !leadsToUnreadNumber(*this); }

void ButtonWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const QColor ink = paintSurface(painter);
    if (showsFocus()) drawFocusRing(painter, rect(), height() / 2.0);
    const QPointF middle = QRectF(rect()).center();
    if (m_look == ButtonLook::Icon)
        paintIcon(painter, QRectF(middle - QPointF(11, 11), QSizeF(22, 22)), ink);
    else if (showsWork() && m_icon.isEmpty())
        paintIcon(painter, QRectF(middle - QPointF(10, 10), QSizeF(20, 20)), ink);
    else
        paintLabel(painter, ink);
}

void ButtonWidget::paintIcon(QPainter& painter, const QRectF& area, const QColor& ink) {
    showsWork() ? drawRing(painter, area, {}, color::text) : drawIcon(painter, area, m_icon, ink);
}

/// Gives the colour of what stands on it.
QColor ButtonWidget::paintSurface(QPainter& painter) {
    QColor ink = m_destructive ? color::error : m_ink, fill = color::none, border = color::none;
    if (m_look == ButtonLook::Filled) {
        fill = m_destructive ? color::destructive : color::text;
        ink = m_destructive ? color::text : color::onLight;
        fill = blend(fill, m_destructive ? color::text : color::onLight, 0.08 * hover + (isDown() ? 0.08 : 0));
    } else {
        if (m_look == ButtonLook::Outlined) border = color::line;
        const QColor over = m_look == ButtonLook::Outlined ? color::raised : argb(0x14FFFFFF);
        fill = faded(over, hover);
        if (isDown()) fill = m_look == ButtonLook::Outlined ? color::secondary : argb(0x1FFFFFFF);
    }
    if (looksDisabled()) {
        ink = argb(0x61FFFFFF);
        if (fill.alpha()) fill = argb(0x1FFFFFFF);
    }
    drawSurface(painter, rect(), height() / 2.0, fill, border);
    return ink;
}

void ButtonWidget::paintLabel(QPainter& painter, const QColor& ink) {
    const int before = m_icon.isEmpty() ? 0 : iconSide + (text().isEmpty() ? 0 : iconGap);
    const int room = width() - before - 2 * qMin(styleOf(m_look).inset, 12);
    const int wide = qMin(room, QFontMetrics(fontOf(type::label)).horizontalAdvance(text()));
    const double x = (width() - before - wide) / 2.0;
    if (before) paintIcon(painter, QRectF(x, (height() - iconSide) / 2.0, iconSide, iconSide), ink);
    drawLine(painter, *this, QRectF(x + before, 0, wide, height()), text(), type::label, ink, Qt::AlignCenter, 0.8);
}

void IconButton::update(ButtonWidget& w) const {
    w.show(ButtonLook::Icon, label, icon, false, color);
    w.setToolTip(label);
    w.setAction(onClick);
}

// ---- clickable areas ---------------------------------------------------------------

void ClickableWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const double shade = (marked ? 0x14 : 0) + 0x0A * hover + (isPressed() ? 0x0A : 0);
    if (shade > 0) drawSurface(painter, rect(), radius, QColor(255, 255, 255, int(shade)));
    if (showsFocus()) drawFocusRing(painter, rect(), radius);
}

namespace {
void showContent(ClickableWidget& w, const View& child, const QString& label, int radius, bool marked) {
    w.setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
    w.box.show(child);
    w.setAccessibleName(label);
    w.radius = radius;
    if (!std::exchange(w.marked, marked) && marked && w.isVisible()) {
        // The arrows lead here though the focus stays in a field.
        QAccessibleEvent reached(&w, QAccessible::Focus);
        QAccessible::updateAccessibility(&reached);
    }
    w.update();
}
}  // namespace

void Clickable::update(ClickableWidget& w) const {
    showContent(w, child, label, radius, marked);
    w.setAction(onClick);
}

void ListTile::update(ClickableWidget& w) const {
    const View texts = Column{{
                                  Text{title, type::label, color::text, 2},
                                  when(!subtitle.isEmpty(), [&] { return dim(subtitle, 2); }),
                              },
                              2}
                           .expand();
    w.box.setContentsMargins(12, 10, 12, 10);
    showContent(w, Row{{leading, texts, trailing}, 14}, title, 12, marked);
    w.setOptionalAction(onClick);
}

}  // namespace ui
