#pragma once
#include "ui/shared/ui_prefs.h"

namespace ui {

/// The frame of the main window: one of the destinations with the bars around it.
/// Below 900 px it is laid out for a phone; from 1100 the sidebar has a place of its own.
class Shell : public Screen {
public:
    Shell();

    bool sidebarShown() const;
    void toggleSidebar();
    void closeDrawer() { showDrawer(false); }

protected:
    View build() override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void go(Destination destination);
    bool isDocked() const { return hasRoomForSidebar(this); }
    void showDrawer(bool open);
    void bindKeys();

    View appBar();
    View phoneBar();

    void tellStoreError();
    void askForRecoveryCode();

    ToolbarScope m_scope{this};
    std::optional<Destination> m_titled;  // whose title it holds
    bool m_drawerOpen = false;  // the sidebar lies over the page
    bool m_recoveryAsked = false;
    QString m_toldError;
};

}  // namespace ui
