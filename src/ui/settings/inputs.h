#pragma once
#include "ui/shared/live_text.h"
#include "ui/shared/settings_card.h"
#include "ui/shared/shop.h"

/// What the panels of the settings page are made of. None has a save button.
namespace ui {

/// A password or key of the shop. The field shows what was typed just now; of a stored one, only that there is one.
class SettingSecret : public LiveText {
public:
    SettingSecret(QWidget* page, QString AppSettings::*secret);
    /// Before the account that it opens is changed: at a server of one's own a stored one could be read.
    void clearUnlessTyped(AppSettings& settings) const;

private:
    struct Typed {
        QString AppSettings::*secret;
        QString text;
        QString shown() const;
        void take(const QString& input);
    };
    SettingSecret(QWidget* page, std::shared_ptr<Typed> typed);

    const std::shared_ptr<const Typed> m_typed;
};

/// The text of a setting, stored at each keystroke; it follows what is changed elsewhere.
///
///     SettingText m_city{this, &AppSettings::city};
///     … Field{.value = &m_city, .label = tr("Postcode and city")}
class SettingText : public LiveText {
public:
    enum class Keep { trimmed, asTyped };
    SettingText(QWidget* page, QString AppSettings::*setting, Keep keep = Keep::trimmed);
    /// It says whose account the secret opens.
    SettingText(QWidget* page, QString AppSettings::*setting, const SettingSecret& secret);
    /// For what documents need: an empty text stores `otherwise`.
    SettingText(QWidget* page, QString AppSettings::*setting, const char* otherwise);
    /// What is no number counts as 0. With `blankZero`, 0 is shown as an empty field.
    SettingText(QWidget* page, double AppSettings::*setting, bool blankZero = false);
    /// A whole number from 0 to `largest`.
    SettingText(QWidget* page, int AppSettings::*setting, int largest);
    /// A setting that is shown or stored in a way of its own.
    SettingText(QWidget* page, std::function<QString(const AppSettings&)> read,
                std::function<void(AppSettings&, const QString&)> write, bool isNumber = false);
};

/// The base of a panel.
class SettingsPanel : public ShopScreen {
protected:
    bool isForEveryone = false;  ///< also for those who may not change the other settings

    /// Edits the settings, which needs the right to unless they are for everyone.
    void change(const std::function<void(AppSettings&)>& edit);

    Switch toggle(const QString& label, bool AppSettings::*setting, const QString& subtitle = {}) {
        return {label, store().settings().*setting, [this, setting](bool on) { set(setting, on); }, subtitle};
    }
    template <class T>
    Picker<T> pick(const QString& label, T AppSettings::*setting, Options<T> options) {
        return {label, store().settings().*setting, std::move(options),
                [this, setting](const T& value) { set(setting, value); }};
    }
    template <class T>
    void set(T AppSettings::*setting, const T& value) {
        if (store().settings().*setting != value) change([&](AppSettings& settings) { settings.*setting = value; });
    }
};

/// List tiles as wide as the fields around them, so that their focus frame is whole.
View settingsRows(Views rows);
/// Two fields side by side from a width of 520 on, else below each other.
View pairOf(View first, View second);

}  // namespace ui
