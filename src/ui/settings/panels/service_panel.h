#pragma once
#include "ui/settings/inputs.h"

namespace ui {

/// A panel with the shop's account at a service, which can be tried out there. What came of that is shown for as
/// long as the account stays as it was.
class ServicePanel : public SettingsPanel {
protected:
    /// What the service knows the shop by.
    virtual QStringList account() const = 0;
    /// Says what worked; throws what the user is told instead. The panel may be gone after a wait.
    virtual Task<QString> tryOut() = 0;

    View testButton(const QString& label, const QString& icon, bool ready);
    View outcome() const;

private:
    struct Outcome {
        QStringList account;
        QString text = {};
        bool good = false;
    };
    Flow test();

    std::optional<Outcome> m_outcome;
};

}  // namespace ui
