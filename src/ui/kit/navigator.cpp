#include "ui/kit/navigator.h"

#include <QApplication>
#include <QGraphicsOpacityEffect>
#include <QKeyEvent>
#include <QVBoxLayout>

#include "ui/kit/dialogs.h"
#include "ui/kit/fields.h"
#include "ui/kit/motion.h"
#include "ui/kit/text.h"

namespace ui {

void Answer::give(std::any value) {
    if (std::exchange(m_state->given, true)) return;
    m_state->value = std::move(value);
    if (m_state->waiting)
        QMetaObject::invokeMethod(
            qApp, [state = m_state] { state->waiting.resume(); }, Qt::QueuedConnection);
}

// ---- Layer: one page, dialog or menu over the window ------------------------------------

/// The plate that carries a dialog's content.
class Plate : public Ground {
public:
    explicit Plate(Place place) : m_place(place) {}

protected:
    void paintEvent(QPaintEvent* event) override {
        QPainter painter(this);
        if (m_place == Place::Page)
            drawGlassWorld(painter, *this);
        else if (m_place == Place::Menu)
            drawSurface(painter, rect(), 12, color::raised, color::line);
        else
            drawSurface(painter, rect(), 20, color::surface, color::line);
        Ground::paintEvent(event);
    }
    void mousePressEvent(QMouseEvent*) override {}  // not a click outside

private:
    Place m_place;
};

namespace {
QWidget* goOnWithin(QWidget& place);
}

/// Where the focus was: the control, or what is left of the place around it.
class FocusPlace {
public:
    void note(QWidget* focus) {
        m_places.clear();
        for (QWidget* up = focus; up && !up->isWindow(); up = up->parentWidget()) m_places << up;
    }
    bool isWithin(const QWidget* widget) const {
        return m_places.isEmpty() || std::ranges::find(m_places, widget, &QPointer<QWidget>::data) != m_places.end();
    }
    bool restore() const {
        for (const QPointer<QWidget>& place : m_places) {
            if (!place || !place->isVisible() || !place->isEnabled()) continue;
            QWidget* const stop = place == m_places.first() ? place.data() : goOnWithin(*place);
            if (!stop) continue;
            stop->setFocus(Qt::PopupFocusReason);
            return true;
        }
        return false;
    }

private:
    QList<QPointer<QWidget>> m_places;  // from the control outwards
};

class Layer : public QWidget {
public:
    Layer(QWidget* window, Navigator& navigator, Screen* content, Place where, QWidget* from)
        : QWidget(window), screen(content), place(where), m_navigator(navigator), m_anchor(from), m_plate(new Plate(where)) {
        m_plate->setParent(this);
        auto* box = new QVBoxLayout(m_plate);
        box->setContentsMargins({});
        box->addWidget(content);
        if (place == Place::Page) setAttribute(Qt::WA_OpaquePaintEvent);
        focusBefore.note(window->focusWidget());
        if (place == Place::Page) setFocusPolicy(Qt::ClickFocus);  // a click beside its controls leaves a dialog the focus
        setGeometry(navigator.room());
    }

    /// Whoever still waits when the window goes away learns that nothing was chosen.
    ~Layer() override { answer.give({}); }

    void placePlate() {
        constexpr int edge = 24;
        const QSize room = size();
        if (place == Place::Page) return m_plate->setGeometry(rect());
        const int wished = m_plate->layout()->totalSizeHint().width();
        const int width = place == Place::Sheet ? qMin(room.width(), 640) : qMin(wished, room.width() - 2 * edge);
        const int height =
            qMin(m_plate->layout()->totalHeightForWidth(width), room.height() - (place == Place::Sheet ? edge : 2 * edge));
        QPoint at((room.width() - width) / 2, (room.height() - height) / 2);
        if (place == Place::Top) at.setY(edge);
        if (place == Place::Sheet) at.setY(room.height() - height);
        if (place == Place::Menu && m_anchor) {
            const QRect anchor(mapFromParent(m_anchor->mapTo(parentWidget(), QPoint())), m_anchor->size());
            const bool below = anchor.bottom() + 4 + height <= room.height() || anchor.top() < room.height() - anchor.bottom();
            at = {anchor.left(), below ? anchor.bottom() + 4 : anchor.top() - 4 - height};
            if (anchor.center().x() > room.width() / 2) at.setX(anchor.right() - width + 1);
            at = {qBound(8, at.x(), qMax(8, room.width() - width - 8)), qBound(8, at.y(), qMax(8, room.height() - height - 8))};
        }
        m_plate->setGeometry(QRect(at + m_offset, QSize(width, height)));
    }

    void enter() {
        if (!animated()) return;
        if (place == Place::Page) return playPage(*m_plate);
        const QPointer fade = new QGraphicsOpacityEffect(m_plate);
        m_plate->setGraphicsEffect(fade);
        auto* motion = new QVariantAnimation(this);
        motion->setDuration(160);
        motion->setEasingCurve(QEasingCurve::OutCubic);
        motion->setStartValue(0.0);
        motion->setEndValue(1.0);
        const QPoint from(0, place == Place::Menu ? -6 : 16);
        connect(motion, &QVariantAnimation::valueChanged, this, [this, fade, from](const QVariant& value) {
            if (!fade) return;
            m_entered = value.toDouble();
            fade->setOpacity(m_entered);
            m_offset = from * (1 - m_entered);
            placePlate();
            update();
        });
        connect(motion, &QVariantAnimation::finished, m_plate, [this] { m_plate->setGraphicsEffect(nullptr); });
        fade->setOpacity(0);
        m_entered = 0;
        motion->start(QAbstractAnimation::DeleteWhenStopped);
    }

    void depart() {
        if (!animated() || place == Place::Page) return;
        m_plate->setGraphicsEffect(nullptr);  // it may still be coming in
        playDeparture(*m_plate, place == Place::Menu ? color::none : faded(color::scrim, m_entered));
    }

    void focusFirst() {
        if (m_plate->isAncestorOf(window()->focusWidget())) return;
        QWidget* first = place == Place::Page ? nullptr : nextTabStop(m_plate, nullptr, true);
        for (QWidget* widget : m_plate->findChildren<QWidget*>())
            if (auto* dialog = dynamic_cast<DialogWidget*>(widget)) first = dialog->firstStop();
        const auto* field = first ? dynamic_cast<FieldWidget*>(first->parentWidget()) : nullptr;
        // Who types an amount means all of it.
        (first ? first : this)->setFocus(field && field->takesAmount() ? Qt::TabFocusReason : Qt::PopupFocusReason);
    }

    QWidget* plate() const { return m_plate; }

    Screen* const screen;
    const Place place;
    Answer answer;
    FocusPlace focusBefore;
    bool asking = false;  // whether it may be left

protected:
    bool event(QEvent* event) override {
        if (event->type() == QEvent::LayoutRequest || event->type() == QEvent::Resize) placePlate();
        return QWidget::event(event);
    }
    void paintEvent(QPaintEvent*) override {
        if (place != Place::Page && place != Place::Menu) QPainter(this).fillRect(rect(), faded(color::scrim, m_entered));
    }
    void mousePressEvent(QMouseEvent*) override {
        if (place != Place::Page) m_navigator.back();
    }
    void keyPressEvent(QKeyEvent* event) override {
        const bool alt = event->modifiers() & Qt::AltModifier;
        if (event->key() == Qt::Key_Escape || event->key() == Qt::Key_Back || (alt && event->key() == Qt::Key_Left))
            m_navigator.back();
        event->accept();  // what lies below gets no keys
    }
    bool focusNextPrevChild(bool next) override { return m_navigator.moveFocus(next); }

private:
    Navigator& m_navigator;
    QPointer<QWidget> m_anchor;
    Plate* m_plate;
    double m_entered = 1;  // how far a dialog has come in
    QPoint m_offset;
};

// ---- reading order ------------------------------------------------------------------

namespace {
/// Of a group the control that has the focus, else the chosen one, else the first.
QWidget* stopOf(const QList<Control*>& group, const QWidget* from) {
    QWidget* stop = nullptr;
    for (Control* control : group) {
        if (control == from) return control;
        if (!control->isVisible() || !control->isEnabled()) continue;
        if (!stop || (!stop->property("on").toBool() && control->property("on").toBool())) stop = control;
    }
    return stop;
}

/// `from` counts even when it was just disabled, so that Tab goes on from there.
void collectTabStops(QWidget* widget, const QWidget* from, QList<QWidget*>& stops) {
    if (!widget->isVisible() || (!widget->isEnabled() && widget != from)) return;
    if (widget->focusPolicy() & Qt::TabFocus && !widget->focusProxy()) stops << widget;
    const auto* box = dynamic_cast<ViewLayout*>(widget->layout());
    QList<QWidget*> children = box ? box->widgets() : QList<QWidget*>();
    for (QObject* child : widget->children()) {
        auto* other = qobject_cast<QWidget*>(child);
        if (other && !other->isWindow() && !children.contains(other)) children << other;
    }
    QList<Control*> group;
    const auto endGroup = [&] {
        if (QWidget* stop = stopOf(std::exchange(group, {}), from)) collectTabStops(stop, from, stops);
    };
    for (QWidget* child : children) {
        if (auto* control = dynamic_cast<Control*>(child); control && control->inGroup) {
            group << control;
            continue;
        }
        endGroup();
        if (!dynamic_cast<Layer*>(child)) collectTabStops(child, from, stops);
    }
    endGroup();
}

const BarWidget* barAround(const QWidget* widget) {
    while (widget && !dynamic_cast<const BarWidget*>(widget)) widget = widget->parentWidget();
    return static_cast<const BarWidget*>(widget);
}

/// Where one goes on when what had the focus is gone: at the place's main button, else at its first control. Nobody means
/// a page's way back with the next Enter.
QWidget* goOnWithin(QWidget& place) {
    QList<QWidget*> stops;
    collectTabStops(&place, nullptr, stops);
    stops.removeIf([](const QWidget* stop) {
        const BarWidget* bar = barAround(stop);
        return bar && bar->atTop;
    });
    QWidget* main = nullptr;
    for (QWidget* stop : stops)
        if (const auto* button = dynamic_cast<ButtonWidget*>(stop); button && button->isMain() && (!main || barAround(stop)))
            main = stop;
    return main ? main : stops.value(0);
}
}  // namespace

QWidget* nextTabStop(QWidget* root, QWidget* from, bool forward, const QList<QWidget*>& then) {
    QList<QWidget*> stops;
    collectTabStops(root, from, stops);
    for (QWidget* other : then) collectTabStops(other, from, stops);
    if (stops.isEmpty()) return nullptr;
    const qsizetype now = stops.indexOf(from);
    if (now < 0) return forward ? stops.first() : stops.last();
    return stops[(now + (forward ? 1 : stops.size() - 1)) % stops.size()];
}

// ---- Navigator ------------------------------------------------------------------------------

Navigator::Navigator(QWidget* window) : QObject(window), m_window(window) { window->installEventFilter(this); }

Navigator& Navigator::of(const QWidget* widget) {
    QWidget* window = widget->window();
    for (QObject* child : window->children())
        if (auto* navigator = dynamic_cast<Navigator*>(child)) return *navigator;
    return *new Navigator(window);
}

bool Navigator::mayOpen(const QWidget* from) const {
    return !m_gate || m_gate(from) ||
           std::ranges::any_of(m_layers, [&](const Layer* layer) { return layer->isAncestorOf(from); });
}

Answer Navigator::show(Screen* screen, Place place, QWidget* from) {
    if (!mayOpen(from)) {
        screen->deleteLater();
        Answer dismissed;
        dismissed.give({});
        return dismissed;
    }
    auto* layer = new Layer(m_window, *this, screen, place, from);
    const Answer answer = layer->answer;
    screen->m_onLeave = [self = QPointer(this), layer](std::any result) {
        layer->answer.give(std::move(result));
        if (self) self->remove(layer);  // else the window is being closed
    };
    m_layers.push_back(layer);
    layer->show();
    if (!screen->isOpen()) return answer;  // it had nothing to show
    layer->placePlate();
    placeSnack();
    keepOrder();
    layer->focusFirst();
    layer->enter();
    return answer;
}

void Navigator::remove(Layer* layer) {
    const auto above = std::find(m_layers.begin(), m_layers.end(), layer) + 1;
    if (size_t(above - m_layers.begin()) <= m_belowSnack) --m_belowSnack;
    const FocusPlace focus = layer->focusBefore;
    if (above != m_layers.end()) {  // what lies over it keeps the focus
        if ((*above)->focusBefore.isWithin(layer)) (*above)->focusBefore = focus;
        layer->hide();
        layer->deleteLater();
        m_layers.erase(above - 1);
        bringUpToDate();
        placeSnack();
        return;
    }
    if (!m_closesAll) layer->depart();
    m_layers.pop_back();
    layer->hide();
    layer->deleteLater();
    if (layer->place == Place::Page) bringUpToDate();
    if (layer->place == Place::Page && !m_closesAll) comeBack();
    placeSnack();
    if (focus.restore()) return;
    if (m_layers.empty())
        m_window->setFocus(Qt::PopupFocusReason);  // its keys work on
    else
        m_layers.back()->focusFirst();
}

bool Navigator::covers(const QWidget* widget) const {
    if (m_strip && (m_strip == widget || m_strip->isAncestorOf(widget))) return false;
    for (auto layer = m_layers.rbegin(); layer != m_layers.rend() && !(*layer)->isAncestorOf(widget); ++layer)
        if ((*layer)->place == Place::Page) return true;
    return false;
}

/// What waited below a page is built before it is seen, and before the focus looks for its place there.
void Navigator::bringUpToDate() {
    QList<QPointer<Screen>> screens;
    QList<QWidget*> widgets = m_window->findChildren<QWidget*>();
    widgets << m_window;
    for (QWidget* widget : widgets)
        if (auto* screen = dynamic_cast<Screen*>(widget); screen && screen->m_isOutdated && !covers(screen)) screens << screen;
    for (const QPointer<Screen>& screen : screens)
        if (screen) m_closesAll ? screen->rebuild() : screen->buildNow();
}

/// What lay below a page comes in like a page, with all that the page changed.
void Navigator::comeBack() {
    if (!animated()) return;
    QMetaObject::invokeMethod(
        this,
        [this, depth = depth()] {
            if (depth == this->depth()) playPage(m_layers.empty() ? *m_window : *m_layers.back()->plate());
        },
        Qt::QueuedConnection);
}

Task<bool> Navigator::mayLeave(QPointer<Layer> layer) {
    layer->asking = true;
    bool leaves = false;
    try {
        leaves = co_await layer->screen->mayLeave();
    } catch (...) {
        reportError(layer.data(), std::current_exception());
    }
    if (layer) layer->asking = false;
    co_return leaves && !layer.isNull();
}

Flow Navigator::back() {
    if (m_layers.empty() || m_layers.back()->asking) co_return;
    const QPointer<Layer> layer = m_layers.back();
    if (co_await mayLeave(layer)) layer->screen->close();
}

Task<bool> Navigator::mayLeaveAll() {
    const std::vector<QPointer<Layer>> open(m_layers.rbegin(), m_layers.rend());
    for (const QPointer<Layer>& layer : open) {
        if (!layer) continue;
        if (layer->asking) co_return false;  // its question is on screen already
        const bool leaves = co_await mayLeave(layer);
        if (layer && !leaves) co_return false;
    }
    co_return true;
}

bool Navigator::moveFocus(bool forward) {
    if (m_layers.empty()) return false;
    QList<QWidget*> others;
    if (snackIsOnTop()) others << m_snack;
    if (m_strip) others << m_strip;
    QWidget* stop = nextTabStop(m_layers.back()->plate(), m_window->focusWidget(), forward, others);
    if (stop) stop->setFocus(forward ? Qt::TabFocusReason : Qt::BacktabFocusReason), reveal(stop);
    return true;
}

void Navigator::giveFocus(QWidget* widget) {
    Layer* over = nullptr;
    for (auto layer = m_layers.rbegin(); layer != m_layers.rend() && !(*layer)->isAncestorOf(widget); ++layer) over = *layer;
    if (over)
        over->focusBefore.note(widget);
    else
        widget->setFocus(Qt::OtherFocusReason);
}

Screen* Navigator::takerOf(const QString& code) const {
    const auto takerIn = [&](QWidget* root, bool covered) -> Screen* {
        QList<Screen*> screens;
        if (auto* screen = dynamic_cast<Screen*>(root)) screens << screen;
        for (QWidget* widget : root->findChildren<QWidget*>())
            if (auto* screen = dynamic_cast<Screen*>(widget); screen && screen->isVisible()) screens << screen;
        const auto taker = std::ranges::find_if(screens, [&](Screen* screen) { return screen->takesScan(code, covered); });
        return taker == screens.end() ? nullptr : *taker;
    };
    bool covered = false;
    for (auto layer = m_layers.rbegin(); layer != m_layers.rend(); ++layer, covered = true) {
        if (Screen* taker = takerIn((*layer)->screen, covered)) return taker;
        if ((*layer)->place == Place::Page) return nullptr;
    }
    return takerIn(m_window, covered);
}

void Navigator::closeAll() {
    m_closesAll = true;
    while (!m_layers.empty()) m_layers.back()->screen->close();
    m_closesAll = false;
    closeSnack();
}

void Navigator::closeSnack() {
    if (!m_snack) return;
    m_snack->close();
    m_snack.clear();
}

void Navigator::keepOrder() {
    for (size_t i = 0; i < m_layers.size(); ++i) {
        if (m_snack && i == m_belowSnack) m_snack->raise();
        m_layers[i]->raise();
    }
    if (snackIsOnTop()) m_snack->raise();
}

void Navigator::keepInSight(QWidget* strip) {
    if (m_strip == strip) return;
    m_strip = strip;
    strip->installEventFilter(this);
    useRoom();
}

QRect Navigator::room() const {
    QRect room = m_window->rect();
    if (m_strip) room.setTop(m_strip->geometry().bottom() + 1);
    return room;
}

namespace {
/// What is seen of a kind on the page itself, not on those above it.
template <class T>
QList<T*> partsOf(const QWidget& page) {
    const auto isOver = [&](const QWidget* widget) {
        while (widget != &page && !dynamic_cast<const Layer*>(widget)) widget = widget->parentWidget();
        return widget != &page;
    };
    QList<T*> found;
    for (QWidget* widget : page.findChildren<QWidget*>())
        if (auto* part = dynamic_cast<T*>(widget); part && part->isVisible() && !isOver(part)) found << part;
    return found;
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
}  // namespace

/// A message lies over what is there and moves nothing: at the bottom of the page's MessageArea, else above its bottom bar.
/// Where it would hide a dialog's buttons, it lies at the top.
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
    if (dialog && areaOf(*dialog).intersects(place)) place.moveTop(room().top() + space);
    m_snack->setGeometry(place);
}

void Navigator::useRoom() {
    for (Layer* layer : m_layers) layer->setGeometry(room());
}

bool Navigator::eventFilter(QObject* watched, QEvent* event) {
    const bool isResized = event->type() == QEvent::Resize && (watched == m_window || watched == m_strip);
    if (isResized) useRoom();
    // A bar may come, go or grow below a message, which moves once all stand anew.
    if (m_snack && (isResized || (watched == m_window && event->type() == QEvent::LayoutRequest)))
        QMetaObject::invokeMethod(this, &Navigator::placeSnack, Qt::QueuedConnection);
    if (watched == m_window && event->type() == QEvent::ChildAdded) keepOrder();  // the window's content may be replaced
    // Without any focus the keys still belong to what lies on top.
    if (watched == m_window && event->type() == QEvent::KeyPress && !m_layers.empty() && !m_window->focusWidget())
        return QCoreApplication::sendEvent(m_layers.back()->screen, event);
    return QObject::eventFilter(watched, event);
}

}  // namespace ui
