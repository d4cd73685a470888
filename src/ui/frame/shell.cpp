#include "ui/frame/shell.h"

#include <QTimer>

#include "insights/attention.h"
#include "ui/frame/data_lock.h"
#include "ui/frame/drawer.h"
#include "ui/frame/sidebar.h"
#include "ui/frame/toolbar.h"
#include "ui/shared/destinations.h"
#include "ui/shared/shortcuts.h"
#include "ui/shared/staff_lock.h"
#include "ui/shared/ui_prefs.h"

namespace ui {

Shell::Shell() {
    watchJoinRequests(this);
    uiPrefs().onChange(this, [this] { rebuild(); });
    shellGoTo().take();  // what was asked for while no shell was there
    shellGoTo().onChange(this, [this] {
        if (const auto destination = shellGoTo().take()) go(*destination);
    });
    store().onChange(this, [this] {
        askForRecoveryCode();
        tellStoreError();
    });
    // After the first frame, so that the message stands on something. The owner has just signed in: later a code would
    // come amid their work, and the next Enter would close it for good.
    QMetaObject::invokeMethod(
        this,
        [this] {
            askForRecoveryCode();
            tellStoreError();
        },
        Qt::QueuedConnection);
    // The program runs for days: it tells what was today or this hour, and a promise passes without anybody's doing.
    auto* clock = new QTimer(this);
    connect(clock, &QTimer::timeout, this,
            [this, last = DateTime::now(), attention = attentionIn(store(), DateTime::now())]() mutable {
                const DateTime now = DateTime::now();
                const DateTime before = std::exchange(last, now);
                const bool isNewHour = !sameDay(before, now) || before.hour() != now.hour();
                const Attention waiting = attentionIn(store(), now);
                if (std::exchange(attention, waiting) != waiting) rebuild();
                if (!isNewHour) return;
                for (QWidget* widget : window()->findChildren<QWidget*>())  // also pages that lie above
                    if (auto* screen = dynamic_cast<Screen*>(widget)) screen->rebuildWhenSeen();
            });
    clock->start(std::chrono::minutes(1));
    bindKeys();
}

// ---- moving around -------------------------------------------------------------------------

void Shell::go(Destination destination) {
    const bool isThere = std::exchange(uiPrefs().destination, destination) == destination;
    const bool writes = around<FieldWidget>(window()->focusWidget());
    if (Navigator::of(this).depth() == 0 && !(isThere && writes)) setFocus();  // not in the sidebar: the page takes it
    closeDrawer();
    rebuild();
}

void Shell::bindKeys() {
    for (const QKeySequence& keys : searchKeys) shortcut(keys, [this] { return showGlobalSearch(this); });
    for (const auto& [destination, keys] : pageKeys())
        shortcut(keys, [destination = destination] {
            if (destinationVisible(destination)) shellGoTo().set(destination);
        });
    shortcut(checkInKey, [this] { return startNewJob(this); });
    shortcut(sidebarKey, [this] { toggleSidebar(); });
    shortcut(Qt::Key_Escape, [this] { m_drawerOpen ? closeDrawer() : Navigator::of(this).closeSnack(); });
}

bool Shell::sidebarShown() const { return isDocked() ? !uiPrefs().sidebarHidden() : m_drawerOpen; }

void Shell::toggleSidebar() {
    if (isDocked())
        uiPrefs().setSidebarHidden(!uiPrefs().sidebarHidden());
    else
        showDrawer(!m_drawerOpen);
}

void Shell::showDrawer(bool open) {
    if (std::exchange(m_drawerOpen, open) != open) rebuild();
}

void Shell::resizeEvent(QResizeEvent* event) {
    if (isDocked()) closeDrawer();
    Screen::resizeEvent(event);
}

// ---- the three layouts -----------------------------------------------------------------------

/// The page has the same place in every layout, so that it survives a change of the window's width.
View Shell::build() {
    // The new page gives its own. Until now the old one was there and may have given its title once more.
    const Destination page = currentDestination();
    if (std::exchange(m_titled, page) != page) m_scope.setTitle({});
    const bool wide = isWide(this);
    const int breadth = qRound((wide ? 240 : 260) * textScale());  // its labels are as long in large type
    m_scope.setActive(wide);
    return Stack{{
        Row{{
                Drawer{.child = part<Sidebar>(this, false), .open = hasSidebar(this), .breadth = breadth},
                Column{{
                           wide ? View(part<ShellToolbar>(this, &m_scope)) : appBar(),
                           part<PageArea>().expand(),
                           wide ? View(part<ShellBottomBar>()) : phoneBar(),
                       },
                       0}
                    .expand(),
            },
            0,
            Cross::Fill},
        when(m_drawerOpen,
             [&] {
                 return Canvas{.size = {1, 1},
                               .paint =
                                   [](QPainter& painter, QSizeF size) {
                                       painter.fillRect({{}, size}, argb(0x66000000));
                                   },
                               .state = true,
                               .onPress = [this](QPointF) { closeDrawer(); }};
             }),
        Drawer{.child = part<Sidebar>(this, !wide).key(wide ? "wide" : "phone"),
               .open = m_drawerOpen,
               .modal = true,
               .breadth = breadth}
            .align(Qt::AlignLeft),
    }};
}

View Shell::appBar() {
    return Bar{Row{{
                       BrandMark{true},
                       Spacer{}.expand(),
                       IconButton{"search", tr("Search"), [this] { return showGlobalSearch(this); }},
                       networkStatus(false),
                       attentionBell(),
                   },
                   4}
                   .expand(),
               true,
               {16, 0, 8, 1}}
        .height(60);
}

View Shell::phoneBar() {
    const Destination current = currentDestination();
    bool found = false;
    const auto entry = [](const QString& icon, const QString& label, bool chosen, Action choose) {
        const QColor ink = chosen ? color::accentSoft : color::dim;
        return Clickable{Column{{Icon{icon, 22, ink}, oneLine(label, type::tiny, ink)}, 2, Cross::Center, Spread::Center},
                         std::move(choose), label, 12, chosen}
            .expand();
    };
    Views entries;
    for (const Destination page : {Destination::today, Destination::jobs, Destination::counter, Destination::customers}) {
        if (!destinationVisible(page)) continue;
        found = found || page == current;
        entries.push_back(entry(iconOf(page), labelOf(page), page == current, [page] { shellGoTo().set(page); }));
    }
    entries.push_back(entry("menu", tr("More"), !found, [this] { showDrawer(true); }));
    return Bar{Row{std::move(entries), 4, Cross::Fill}.expand(), false, {6, 5, 6, 4}}.height(64);
}

// ---- what the store has to tell ------------------------------------------------------------------

/// Once. A failed save has its lasting mark, and data that cannot be read its own page.
void Shell::tellStoreError() {
    const QString error = store().lastError();
    const bool isShownElsewhere = store().saveFailed() || store().unreadable();
    if (std::exchange(m_toldError, error) != error && !error.isEmpty() && !isShownElsewhere) snack(this, error);
}

/// Without the code, an owner who forgets the PIN has no way back in.
void Shell::askForRecoveryCode() {
    if (m_recoveryAsked || store().savingStopped() || !store().lockEnabled() || store().signedIn().isEmpty() ||
        !store().isOwner() || !store().settings().recoveryHash.isEmpty())
        return;
    m_recoveryAsked = true;
    QMetaObject::invokeMethod(
        this, [this] { guarded(this, [this] { return showNewRecoveryCode(this); }); }, Qt::QueuedConnection);
}

}  // namespace ui
