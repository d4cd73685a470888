#include "ui/frame/drawer.h"

namespace ui {

DrawerWidget::DrawerWidget() : m_content(new StackWidget) {
    m_content->setParent(this);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    m_motion.setDuration(160);
    connect(&m_motion, &QVariantAnimation::valueChanged, this, [this](const QVariant& value) { slideTo(value.toDouble()); });
}

void DrawerWidget::show(const Drawer& drawer) {
    if (std::exchange(m_width, drawer.breadth) != drawer.breadth) {
        updateGeometry();
        arrange();
    }
    m_modal = drawer.modal;
    if (drawer.open) m_content->box.show(drawer.child);
    if (std::exchange(m_open, drawer.open) == drawer.open) return;

    m_motion.stop();
    if (m_modal && !m_open) returnFocus();
    if (animated() && isVisible()) {
        m_motion.setEasingCurve(m_open ? QEasingCurve::OutCubic : QEasingCurve::Linear);
        m_motion.setStartValue(m_part);
        m_motion.setEndValue(m_open ? 1.0 : 0.0);
        m_motion.start();
    } else {
        slideTo(m_open);
    }
    if (m_modal && m_open) takeFocus();
}

void DrawerWidget::slideTo(double part) {
    m_part = part;
    m_content->setVisible(part > 0);
    if (part == 0 && !m_open) m_content->box.show(View());
    updateGeometry();
    arrange();
}

void DrawerWidget::arrange() { m_content->setGeometry(width() - m_width, 0, m_width, height()); }

bool DrawerWidget::focusNextPrevChild(bool next) {
    if (!m_modal || !m_open) return QWidget::focusNextPrevChild(next);
    if (QWidget* stop = nextTabStop(m_content, window()->focusWidget(), next)) {
        stop->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
        reveal(stop);
    }
    return true;
}

void DrawerWidget::takeFocus() {
    m_focusBefore.note(window()->focusWidget());
    m_content->show();
    if (QWidget* first = nextTabStop(m_content, nullptr, true)) first->setFocus(Qt::PopupFocusReason);
}

void DrawerWidget::returnFocus() {
    if (isAncestorOf(window()->focusWidget()) && !m_focusBefore.restore()) window()->focusWidget()->clearFocus();
}

void Drawer::update(DrawerWidget& w) const { w.show(*this); }

}  // namespace ui
