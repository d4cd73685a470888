#pragma once
#include <QLocalServer>
#include <QMenu>
#include <QSystemTrayIcon>
#include <functional>

#include "link/main_runtime.h"

namespace ui {

/// Where this run is found again: the icon under which the main computer goes on when its window is closed, and the
/// door at which whoever starts the program anew knocks.
class Desktop : public PlatformRuntimeHooks {
public:
    Desktop();

    /// One run on this user's data has the door, from its start until it has let go of the data. False: another one has
    /// it, and its window came forward. Waits while that one still starts or ends.
    bool takeDoor();
    bool metEarlier() const { return m_metEarlier; }  ///< that one is of an earlier version, which an update leaves running
    /// What brings the window forward and what ends the program; none while there is no window.
    void setWindow(std::function<void()> open, std::function<void()> quit);

    bool isWanted() const { return m_door.hasPendingConnections(); }  ///< somebody waits for a window

    /// The tray's icon and its menu are windows, too, on some desktops.
    static bool isTray(const QWidget* window);
    bool showTray(const QString& label) override;
    void hideTray() override;

private:
    bool claimDoor();
    void answerDoor();

    std::function<void()> m_open, m_quit;
    std::unique_ptr<QMenu> m_menu;
    std::unique_ptr<QSystemTrayIcon> m_icon;
    std::shared_ptr<void> m_claim;
    bool m_metEarlier = false;
    QLocalServer m_door;
};

}  // namespace ui
