#include "ui/shared/window_place.h"

#include <QGuiApplication>
#include <QScreen>

namespace ui {

void placeWindow(QWidget& window, const QByteArray& place, const QRect& usual) {
    const bool isKnown = window.restoreGeometry(place);
    // The screen on which it was may be gone, or smaller now.
    const QScreen* screen = isKnown ? QGuiApplication::screenAt(window.geometry().center()) : window.screen();
    if (!screen) screen = QGuiApplication::primaryScreen();
    const QRect room = screen->availableGeometry().adjusted(0, 31, 0, 0);  // its title comes on top
    // A laptop whose screen shows all at 150 percent has less of it, and the last row of buttons lay below.
    window.setMinimumSize(window.minimumSize().boundedTo(room.size()));
    if (window.windowState() & (Qt::WindowMaximized | Qt::WindowFullScreen)) return;
    QRect there = isKnown ? window.geometry() : usual.translated(room.topLeft());
    there.setSize(there.size().boundedTo(room.size()));
    there.moveLeft(std::clamp(there.left(), room.left(), room.right() + 1 - there.width()));
    there.moveTop(std::clamp(there.top(), room.top(), room.bottom() + 1 - there.height()));
    window.setGeometry(there);
}

}  // namespace ui
