#pragma once
#include <QLocalServer>
#include <QMenu>
#include <QSystemTrayIcon>
#include <functional>

#include "link/main_runtime.h"

namespace ui {

/// The icon under which the main computer goes on when its window is closed.
class Desktop : public PlatformRuntimeHooks {
public:
    Desktop();
    /// What its menu does.
    std::function<void()> open = [] {}, quit = [] {};

    /// Whoever starts the program anew wants the window of the run in the background. False: there is none.
    static bool openOtherRun();

    bool showTray(const QString& label) override;
    void hideTray() override;

private:
    std::unique_ptr<QMenu> m_menu;
    std::unique_ptr<QSystemTrayIcon> m_icon;
    QLocalServer m_door;  ///< where a further run knocks
};

}  // namespace ui
