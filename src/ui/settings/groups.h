#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// One of the settings page's groups. Texts are in the active language.
struct SettingsGroup {
    QString icon;
    QColor color;
    QString title, subtitle;
    QStringList words;  ///< by which the search finds it: what its panels call their settings
    Views (*panels)();

    /// What a row says about a group that the search found, or nothing for one it did not.
    std::optional<QString> found(const QString& query) const;
};

/// In the order of SettingsTopic.
std::vector<SettingsGroup> settingsGroups();

}  // namespace ui
