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
    /// What its menu does.
    std::function<void()> open = [] {}, quit = [] {};

    /// Whoever starts the program anew wants the window of the run that is there. False: there is none.
    static bool openOtherRun();
    void openDoor();
    void closeDoor() { m_door.close(); }

    /// The tray's icon and its menu are windows, too, on some desktops.
    static bool isTray(const QWidget* window);
    bool showTray(const QString& label) override;
    void hideTray() override;

private:
    std::unique_ptr<QMenu> m_menu;
    std::unique_ptr<QSystemTrayIcon> m_icon;
    QLocalServer m_door;
};

}  // namespace ui
