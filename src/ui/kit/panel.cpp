#include "ui/kit/panel.h"

#include <QFontMetrics>

namespace ui {

bool PanelWidget::isOutermost() const { return !around<PanelWidget>(parentWidget()); }

int PanelWidget::radius() const { return !isOutermost() ? 18 : isWide(this) ? 28 : 24; }

void PanelWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const double over = hover;
    const int round = radius();
    const auto surface = [&](QPainter& on) {
        if (!isOutermost())
            return drawSurface(on, rect(), round, blend(argb(0x09FFFFFF), argb(0x14FFFFFF), over), argb(0x14FFFFFF));
        QLinearGradient glass(0, 0, 0, height());
        glass.setColorAt(0, argb(0xA6232528));
        glass.setColorAt(1, argb(0x9C18191C));
        drawSurface(on, rect(), round, glass, blend(argb(0x1AFFFFFF), argb(0x29FFFFFF), over));
    };
    if (over > 0 && over < 1)
        surface(painter);
    else
        drawCached(painter, size(), quint64(round) << 1 | quint64(over), surface);
    if (isPressed()) drawSurface(painter, rect(), radius(), argb(0x0AFFFFFF));
    if (showsFocus()) drawFocusRing(painter, rect(), radius());
}

void Panel::update(PanelWidget& w) const {
    w.setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
    w.box.setContentsMargins(padding);
    w.box.show(child);
    w.setAccessibleName(label);
    w.setOptionalAction(onTap);
}

void SectionTitle::update(WrapWidget& w) const {
    w.box.setContentsMargins(0, 0, 0, 12);
    Wrap{{Text{title, type::section}, trailing}, 12, 8, Spread::Between}.update(w);
}

void Fold::update(FoldWidget& w) const {
    if (!w.open) w.open = open;
    const auto turn = [&w, fold = *this] {
        w.open = !*w.open;
        fold.update(w);
    };
    Column{{ListTile{.title = title,
                     .subtitle = subtitle,
                     .trailing = Icon{*w.open ? "expand_less" : "expand_more", 22, color::dim},
                     .onClick = turn},
            when(*w.open, [&] { return Column{{content()}}.pad(12, 0, 12, 8); })},
           10}
        .update(w);
    w.box.widgets().constFirst()->setProperty("open", *w.open);
}

// ---- pill and badge -------------------------------------------------------------------

void Pill::update(PillWidget& w) const {
    const bool resized = w.text != text;
    w.text = text;
    w.color = color;
    w.textColor = textColor.isValid() ? textColor : color;
    w.setAccessibleName(text);
    w.setAttribute(Qt::WA_TransparentForMouseEvents);
    if (resized) w.updateGeometry();
    w.QWidget::update();
}
QSize PillWidget::sizeHint() const {
    const QFontMetrics metrics(fontOf(type::tiny));
    return {metrics.horizontalAdvance(text) + 22, metrics.height() + 10};
}
QSize PillWidget::minimumSizeHint() const { return {qMin(48, sizeHint().width()), sizeHint().height()}; }
void PillWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    drawSurface(painter, rect(), 20, faded(color, 0.14));
    drawLine(painter, *this, rect().adjusted(10, 0, -10, 0), text, type::tiny, textColor);
}

void IconBadge::update(IconBadgeWidget& w) const {
    w.icon = icon;
    w.color = color;
    w.setAttribute(Qt::WA_TransparentForMouseEvents);
    if (std::exchange(w.size, size) != size) w.updateGeometry();
    w.QWidget::update();
}
void IconBadgeWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    drawSurface(painter, rect(), 0.3 * size, faded(color, 0.14));
    drawIcon(painter, QRectF(0.25 * size, 0.25 * size, 0.5 * size, 0.5 * size), icon, color);
}

// ---- texts in order ---------------------------------------------------------------------

void EmptyState::update(ColumnWidget& w) const {
    w.box.setContentsMargins(16, 24, 16, 24);
    Column{{
               Icon{icon, 40, color::dim},
               Text{title, type::section.bold(), color::text, 0, Qt::AlignHCenter}.pad(0, 4, 0, 0),
               when(!message.isEmpty(),
                    [&] {
                        return Text{message, type::body, color::dim, 0, Qt::AlignHCenter}.maxWidth(420);
                    }),
               when(bool(action), [&] { return View(action).pad(0, 8, 0, 0); }),
           },
           8,
           Cross::Center}
        .update(w);
}

int infoLabelWidth() { return qRound(118 * textScale()); }

void InfoRow::update(RowWidget& w) const {
    const bool blank = value.trimmed().isEmpty();
    w.box.setContentsMargins(0, blank ? 0 : 3, 0, blank ? 0 : 3);
    if (blank) return Row{}.update(w);
    Row{{dim(label).width(infoLabelWidth()), selectable(value, type::small).expand()}, infoGap, Cross::Start}.update(w);
}

}  // namespace ui
