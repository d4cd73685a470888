#include "ui/frame/root.h"

#include "ui/frame/shell.h"
#include "ui/frame/lock_screen.h"
#include "ui/shared/shop.h"
#include "ui/shared/ui_prefs.h"

namespace ui {

Root::Root() {
    setWindowTitle(QStringLiteral("Tinkerloft"));
    setMinimumSize(360, 480);
    // Room for the title bar, which comes on top.
    const QSize room = screen()->availableSize() - QSize(0, 40);
    if (!restoreGeometry(uiPrefs().windowPlace)) resize(QSize(1280, 800).boundedTo(room));
    m_languageListener = L10n::onChange([this] { translate(); });
    store().onChange(this, [this] { followStore(); });
    followStore();
}

Root::~Root() { uiPrefs().windowPlace = saveGeometry(); }

void Root::followStore() {
    setTextScale(store().settings().largeText ? 1.15 : 1.0);
    // Nobody may see or go on with what the last person had open. What the lock screen opens itself stays.
    const bool locked = store().locked();
    if (locked && !std::exchange(m_locked, locked)) Navigator::of(this).closeAll();
    m_locked = locked;
    rebuild();
}

/// The home is built anew; what lies over it keeps what was typed.
void Root::translate() {
    for (QWidget* widget : findChildren<QWidget*>())
        if (auto* screen = dynamic_cast<Screen*>(widget)) screen->rebuild();
    rebuild();
}

View Root::build() {
    const bool isSetUp = store().settings().setupDone, locked = store().locked();
    View home = !isSetUp ? setupPage() : locked ? View(part<LockScreen>()) : View(part<Shell>());
    const QString key = QStringLiteral("%1 %2").arg(!isSetUp ? "setup" : locked ? "lock" : "shell", L10n::language());
    // Otherwise the focus would jump from the old home to the first control of the new one.
    if (std::exchange(m_home, key) != key && Navigator::of(this).depth() == 0) setFocus();
    return std::move(home).key(key);
}

// ---- keyboard ------------------------------------------------------------------------------

/// In reading order, from whatever holds the focus.
bool Root::focusNextPrevChild(bool next) {
    QWidget* from = focusWidget();
    const bool within = from && !(from->focusPolicy() & Qt::TabFocus);
    QWidget* stop = within ? nextTabStop(from, nullptr, next) : nullptr;
    if (!stop) stop = nextTabStop(this, from, next);
    if (!stop) return false;
    stop->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    ui::reveal(stop);
    return true;
}

/// Without any focus the keys belong to the home.
void Root::keyPressEvent(QKeyEvent* event) {
    if (focusWidget() && focusWidget() != this) return Screen::keyPressEvent(event);
    QWidget* home = static_cast<ViewLayout*>(layout())->widgets().constFirst();
    home->setFocus();
    QCoreApplication::sendEvent(home, event);
}

// ---- the end ---------------------------------------------------------------------------------

void Root::closeEvent(QCloseEvent* event) {
    event->ignore();
    quit();
}

Flow Root::quit() {
    if (std::exchange(m_quitting, true)) co_return;
    if (!co_await Navigator::of(this).mayLeaveAll()) {
        m_quitting = false;
        co_return;
    }
    const bool saved = co_await store().flush();
    if (!saved && !store().readOnly()) {
        const QString why = store().changedElsewhere()
                                ? tr("The data was changed on another computer. Reload first to keep what was not saved here.")
                                : tr("Your changes could not be saved. Check that the disk is not full and the data folder is "
                                     "still there.");
        const bool anyway = co_await confirm(
            this, {.title = tr("Quit without saving?"), .message = why, .confirmLabel = tr("Quit"), .destructive = true});
        if (!anyway) {
            m_quitting = false;
            co_return;
        }
    }
    QCoreApplication::exit();
}

}  // namespace ui
