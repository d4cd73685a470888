#pragma once
#include <QLayout>

#include "ui/kit/screen.h"

/// Pages, dialogs, sheets and menus, all inside the window.
namespace ui {

/// Top is a dialog that hangs from the window's upper edge, so that it only grows downwards.
enum class Place { Page, Dialog, Top, Sheet, Menu };

class Layer;
struct Message;

/// A value that somebody waits for: `co_await answer`. Who waits goes on in a
/// turn of its own, never inside the click that gave the answer.
class Answer {
public:
    void give(std::any value);
    bool await_ready() const { return m_state->given; }
    void await_suspend(std::coroutine_handle<> waiting) { m_state->waiting = waiting; }
    std::any await_resume() { return std::move(m_state->value); }

private:
    struct State {
        bool given = false;
        std::any value;
        std::coroutine_handle<> waiting;
    };
    std::shared_ptr<State> m_state = std::make_shared<State>();
};

/// What lies upon the content of a window. There is one for each window, made on demand.
class Navigator : public QObject {
    Q_OBJECT
public:
    static Navigator& of(const QWidget* widget);

    /// Shows a screen until it is left; the answer is empty when it was dismissed. `from` is what asks for it; a menu
    /// opens there.
    Answer show(Screen* screen, Place place, QWidget* from);
    /// Decides from where pages, dialogs, menus and messages may come now; without it, from everywhere. What may not
    /// is dismissed unseen. Whatever is open may always open more.
    void setGate(std::function<bool(const QWidget* from)> gate) { m_gate = std::move(gate); }
    bool mayOpen(const QWidget* from) const;
    /// Escape, the back button, a click outside: the top screen may refuse.
    Flow back();
    /// Asks every open page and dialog, from the top down, as if each were left; nothing is closed.
    Task<bool> mayLeaveAll();
    /// Closes everything above the window's own content, also a message, without asking.
    void closeAll();
    /// How many pages, dialogs and menus are open.
    int depth() const { return int(m_layers.size()); }

    QWidget* snack(const Message& message, const QWidget* from);
    void closeSnack();
    /// What was offered on this page or dialog ends with it; the window itself stands for a page of its own content.
    void endOffer(const QWidget* page);
    /// Whether a page lies over the widget, of which nothing is seen then.
    bool covers(const QWidget* widget) const;
    /// The page or dialog on top, or the window with its own content.
    QWidget& top() const;
    /// Gives the widget the focus, or, while something lies over it, once that is closed.
    void giveFocus(QWidget* widget);
    /// To the next control of the top page or dialog, or of the message above it; false when none is open.
    bool moveFocus(bool forward);
    /// What this strip at the top of the window says concerns every page: all that opens leaves it in sight and in reach.
    void keepInSight(QWidget* strip);
    /// So much of the window's lower end is covered: all stands above it, and the cursor stays in sight.
    void standAbove(int covered);
    QRect room() const;  ///< of the window, for pages and dialogs

signals:
    /// A page, dialog or menu came or went.
    void topChanged();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    explicit Navigator(QWidget* window);
    static Task<bool> mayLeave(QPointer<Layer> layer);
    void remove(Layer* layer);
    void keepOrder();
    bool snackIsOnTop() const { return m_snack && m_belowSnack >= m_layers.size(); }
    void bringUpToDate();
    void comeBack();
    void placeSnack();
    void useRoom();

    QWidget* m_window;
    std::function<bool(const QWidget*)> m_gate;
    QPointer<QWidget> m_strip;
    std::vector<Layer*> m_layers;
    bool m_closesAll = false;  // at once, without motion
    QPointer<QWidget> m_snack;
    const QWidget* m_offeredOn = nullptr;  // only compared: the page may be gone
    size_t m_belowSnack = 0;  // how many layers the message lies upon; those opened later lie upon it
};

namespace detail {
template <class S, class... Args>
Task<std::optional<typename S::Result>> open(Caller from, Place place, Args... args) {
    if (!from) co_return std::nullopt;
    std::any result = co_await Navigator::of(from).show(new S(std::move(args)...), place, from);
    if (!from) co_return std::nullopt;  // left since the answer was given
    if (auto* value = std::any_cast<typename S::Result>(&result)) co_return std::move(*value);
    co_return std::nullopt;
}
}  // namespace detail

/// Opens a screen, made with the arguments, and waits until it is left:
/// const auto job = co_await pushPage<CheckInPage>(this, customerId);
/// The result is none when the user dismissed the screen.
template <class S, class... Args>
auto pushPage(Caller from, Args... args) {
    return detail::open<S>(from, Place::Page, std::move(args)...);
}
template <class S, class... Args>
auto showDialog(Caller from, Args... args) {
    return detail::open<S>(from, Place::Dialog, std::move(args)...);
}
/// From the bottom edge of the window.
template <class S, class... Args>
auto showSheet(Caller from, Args... args) {
    return detail::open<S>(from, Place::Sheet, std::move(args)...);
}

}  // namespace ui
