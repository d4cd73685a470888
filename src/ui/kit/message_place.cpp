#include "ui/kit/buttons.h"
#include "ui/kit/dialogs.h"
#include "ui/kit/layer.h"

namespace ui {
namespace {

/// What is seen of a kind on the page itself, not on those above it.
template <class T>
QList<T*> partsOf(const QWidget& page) {
    QList<T*> parts = allIn<T>(page);
    parts.removeIf([layer = around<Layer>(&page)](const T* part) { return !part->isVisible() || around<Layer>(part) != layer; });
    return parts;
}

QRect areaOf(const QWidget& widget) { return {widget.mapTo(widget.window(), QPoint()), widget.size()}; }

/// The uppermost of a page's strips at the bottom of the window.
const QWidget* bottomBarOf(const QWidget& page) {
    const auto topOf = [](const QWidget* bar) { return areaOf(*bar).top(); };
    QList<BarWidget*> bars = partsOf<BarWidget>(page);
    bars.removeIf([&](const BarWidget* bar) { return bar->atTop || topOf(bar) < page.window()->height() / 2; });
    const auto first = std::ranges::min_element(bars, {}, topOf);
    return first == bars.end() ? nullptr : *first;
}

/// A row of a list is one, too: a press on the message only takes it away, and the article below isn't sold. So is what was
/// pressed last: an article is tapped again for two.
bool hidesButton(const QWidget& page, const QWidget& message, const QRect& place) {
    return place.contains(page.window()->mapFromGlobal(QCursor::pos())) ||
           std::ranges::any_of(partsOf<Control>(page), [&](const Control* control) {
               return !control->isOnlySurface() && !message.isAncestorOf(control) && areaOf(*control).intersects(place) &&
                      !control->visibleRegion().isEmpty();
           });
}

}  // namespace

/// A message lies over what is there and moves nothing: at the bottom of the page's MessageArea, else above its bottom bar.
/// Where it would hide a button or a dialog, it lies at the top of the window, if nothing is hidden there.
void Navigator::placeSnack() {
    if (!m_snack) return;
    QWidget *page = m_window, *dialog = nullptr;
    for (size_t i = 0; i < qMin(m_belowSnack, m_layers.size()); ++i) {
        const bool isPage = m_layers[i]->place == Place::Page;
        dialog = isPage ? nullptr : m_layers[i]->plate();
        if (isPage) page = m_layers[i]->plate();
    }
    QRect area = m_window->rect();
    if (const QList<MessageAreaWidget*> own = partsOf<MessageAreaWidget>(*page); !own.isEmpty())
        area = areaOf(*own.first());
    else if (const QWidget* bar = bottomBarOf(*page))
        area.setHeight(areaOf(*bar).top());

    constexpr int space = 8;
    const QLayout* box = m_snack->layout();
    const int width = qMin(area.width() - 32, qBound(280, box->totalSizeHint().width(), 560));
    const int height = box->totalHeightForWidth(width);
    QRect place(area.x() + (area.width() - width) / 2, area.y() + area.height() - height - space, width, height);
    const QRect above(place.x(), room().top() + space, width, height);
    if (dialog && areaOf(*dialog).intersects(place)) place = above;
    if (!dialog && hidesButton(*page, *m_snack, place) && !hidesButton(*page, *m_snack, above)) place = above;
    m_snack->setGeometry(place);
}

}  // namespace ui
