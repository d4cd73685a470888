#pragma once
#include "ui/pages.h"
#include "ui/settings/groups.h"
#include "ui/shared/shop.h"

namespace ui {

/// Every setting of the shop: a list of groups that can be searched, and the panels of the chosen one. They stand
/// side by side in a wide window. Who may not change settings still chooses the language.
class SettingsPage : public ShopScreen {
public:
    SettingsPage();

protected:
    View build() override;

private:
    View restricted();
    View list(const std::vector<SettingsGroup>& groups);
    View row(const SettingsGroup& group, int index, const QString& subtitle);
    View details(const SettingsGroup& group, int index);
    void takeRequest();
    void open(std::optional<int> group);
    void choose(int group);
    void chooseFirst();
    void showSetting(const QString& name);

    std::optional<int> m_open;  ///< none: the first one in a wide window, the list in a narrow one
    TextValue m_query;
};

/// Opens the page at one of its settings, by what stands there.
void openSetting(SettingsTopic topic, const QString& name);

}  // namespace ui
