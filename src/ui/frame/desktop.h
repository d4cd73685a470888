#pragma once
#include <QMenu>
#include <QSystemTrayIcon>
#include <functional>

#include "link/main_runtime.h"

namespace ui {

/// The icon under which the main computer goes on when its window is closed.
class Desktop : public PlatformRuntimeHooks {
public:
    /// What its menu does.
    std::function<void()> open = [] {}, quit = [] {};

    bool showTray(const QString& label) override;
    void hideTray() override { m_icon.reset(); }

private:
    std::unique_ptr<QMenu> m_menu;
    std::unique_ptr<QSystemTrayIcon> m_icon;
};

}  // namespace ui
