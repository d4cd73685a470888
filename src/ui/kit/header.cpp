#include "ui/kit/header.h"

#include "ui/kit/paint.h"
#include "ui/kit/text.h"

namespace ui {

ToolbarScope* ToolbarScope::maybeOf(const QWidget* widget) {
    for (const QWidget* up = widget; up; up = up->parentWidget())
        for (QObject* child : up->children())
            if (auto* scope = qobject_cast<ToolbarScope*>(child)) return scope->m_active ? scope : nullptr;
    return nullptr;
}

void ToolbarScope::setTitle(const std::optional<PageTitle>& title) {
    if (m_title == title) return;
    m_title = title;
    emit changed();
}

void PageHeader::update(ColumnWidget& w) const {
    ToolbarScope* scope = toolbar ? ToolbarScope::maybeOf(&w) : nullptr;
    const auto controls = [&] {
        return when(!actions.empty(), [&] { return Wrap{actions, 8, 8, scope ? Spread::End : Spread::Start}; });
    };
    if (!scope) {
        // In a low window the page below it needs the room.
        const bool low = w.window()->height() < 700;
        const View name = Text{title, low ? type::title : type::headline};
        const View details = when(bool(subtitle), [&] { return Text{*subtitle, type::body, color::dim}; });
        const View heading = low ? View(Wrap{{name, details}, 12, 0}) : View(Column{{details, name}, 2});
        w.box.setContentsMargins(0, 0, 0, low || lead ? 4 : 20);
        return Column{{Wrap{{heading, controls()}, 16, 12, Spread::Between}, lead}, low ? 12 : 18}.update(w);
    }
    const PageTitle wanted{title, subtitle};
    // The toolbar must not change while its neighbour is being built.
    if (scope->title() != wanted)
        QMetaObject::invokeMethod(
            &w,
            [&w, wanted, scope = QPointer(scope)] {
                if (scope && w.isVisible()) scope->setTitle(wanted);
            },
            Qt::QueuedConnection);
    if (lead) {
        w.box.setContentsMargins(0, 0, 0, 0);
        const View first = View(lead).minWidth(qRound(300 * textScale())).expand();
        return Column{{Wrap{{first, controls()}, 8, 12, Spread::End}}}.update(w);
    }
    w.box.setContentsMargins(0, 0, 0, actions.empty() ? 0 : 16);
    Column{{controls()}}.update(w);
}

void Glass::update(GlassWidget& w) const { w.box.show(child); }
void GlassWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    drawSurface(painter, rect(), 999, argb(0x9916181A), argb(0x1AFFFFFF));
}

void BrandMark::update(RowWidget& w) const {
    const int side = compact ? 30 : 38;
    const Type letters{compact ? 12.0 : 14.0, QFont::DemiBold, 2.5, 1.1};
    Row{{Image{.file = QStringLiteral(":/assets/brand/mark.png")}.width(side).height(side),
         Column{{oneLine(QStringLiteral("TINKER"), letters), oneLine(QStringLiteral("LOFT"), letters, color::accent)}, 0}},
        10}
        .update(w);
}

}  // namespace ui
