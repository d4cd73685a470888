#include "ui/kit/navigator.h"

#include <QApplication>
#include <QKeyEvent>

#include "ui/kit/dialogs.h"
#include "ui/kit/layer.h"
#include "ui/kit/motion.h"

namespace ui {

void Answer::give(std::any value) {
    if (std::exchange(m_state->given, true)) return;
    m_state->value = std::move(value);
    if (m_state->waiting)
        QMetaObject::invokeMethod(
            qApp, [state = m_state] { state->waiting.resume(); }, Qt::QueuedConnection);
}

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
    if (screen->m_left) return answer;  // it had nothing to show
    layer->placePlate();
    placeSnack();
    keepOrder();
    layer->focusFirst();
    layer->enter();
    emit topChanged();
    return answer;
}

void Navigator::remove(Layer* layer) {
    endOffer(layer);
    const auto above = std::find(m_layers.begin(), m_layers.end(), layer) + 1;
    if (size_t(above - m_layers.begin()) <= m_belowSnack) --m_belowSnack;
    const FocusPlace focus = layer->focusBefore;
    const bool isDone = !layer->isLeft && layer->place != Place::Menu;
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
    emit topChanged();
    if (focus.restore()) {
        // The Enter after a message that was sent would begin the next one.
        QWidget* opener = m_window->focusWidget();
        if (isDone && opener && !around<DialogWidget>(opener)) standBefore(opener)->setFocus(Qt::PopupFocusReason);
        return;
    }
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

/// What waited below a page is built before it is seen, and before the focus looks for its place there. Each screen has its
/// parts built anew, which come after it.
void Navigator::bringUpToDate() {
    QList<QPointer<Screen>> all{dynamic_cast<Screen*>(m_window)};
    for (Screen* screen : allIn<Screen>(*m_window)) all << screen;
    for (const QPointer<Screen>& screen : all)
        if (screen && (screen->m_isOutdated || screen->m_due) && Alive(screen) && !covers(screen))
            m_closesAll ? screen->rebuild() : screen->buildNow();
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
    if (!co_await mayLeave(layer)) co_return;
    layer->isLeft = true;
    layer->screen->close();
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

QWidget& Navigator::top() const {
    const auto layer =
        std::find_if(m_layers.rbegin(), m_layers.rend(), [](const Layer* open) { return open->place != Place::Menu; });
    return layer == m_layers.rend() ? *m_window : *(*layer)->screen;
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

void Navigator::endOffer(const QWidget* page) {
    if (m_offeredOn == page) closeSnack();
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

void Navigator::standAbove(int covered) {
    m_window->setContentsMargins(0, 0, 0, covered);
    useRoom();
    const auto show = [this] {
        if (const QWidget* focus = m_window->focusWidget()) reveal(focus);
    };
    QMetaObject::invokeMethod(this, show, Qt::QueuedConnection);  // once all stand anew
}

QRect Navigator::room() const {
    QRect room = m_window->contentsRect();
    if (m_strip) room.setTop(m_strip->geometry().bottom() + 1);
    return room;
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
    // Without any focus the keys still belong to what lies on top.
    if (watched == m_window && event->type() == QEvent::KeyPress && !m_layers.empty() && !m_window->focusWidget())
        return QCoreApplication::sendEvent(m_layers.back()->screen, event);
    return QObject::eventFilter(watched, event);
}

}  // namespace ui
