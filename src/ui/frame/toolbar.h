#pragma once
#include "ui/shared/shop.h"

/// The bars above and below the page in the wide layout.
namespace ui {

class Shell;

class ShellToolbar : public ShopScreen {
public:
    ShellToolbar(Shell* shell, ToolbarScope* scope);

protected:
    View build() override;

private:
    View heading();
    View personMenu();

    Shell* const m_shell;
    ToolbarScope* const m_scope;
};

class ShellBottomBar : public ShopScreen {
protected:
    View build() override;

private:
    View backupState();
};

/// "Backed up today 9:15".
QString backupText(std::optional<DateTime> at, DateTime now);

}  // namespace ui
