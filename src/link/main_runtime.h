#pragma once
#include <QString>
#include <optional>

/// What the main computer asks of the desktop, so that it can go on serving the other PCs without a window.
class PlatformRuntimeHooks {
public:
    virtual ~PlatformRuntimeHooks() = default;
    /// Shows the icon by which the window can be brought back, or changes its text. False: this desktop has no place for it.
    virtual bool showTray(const QString& label) = 0;
    virtual void hideTray() = 0;
    /// Throws when the system refuses.
    virtual void setLaunchAtStartup(bool on);
};

/// What closing the main window means.
enum class CloseAnswer {
    quit,
    hide,  ///< the program goes on in the background
    ask,   ///< other PCs would lose their connection
};

/// Keeps the program of the main computer running in the background, and starts it with the computer.
class MainRuntime {
public:
    explicit MainRuntime(PlatformRuntimeHooks& hooks) : m_hooks(hooks) {}

    struct Wish {
        bool isMain = false;   ///< this PC is the shop's main computer
        bool serves = false;   ///< and at work as such
        int connectedPcs = 0;  ///< that are connected
        bool startWithComputer = true;
    };
    void follow(const Wish& wish);

    CloseAnswer closeRequested() const {
        return !m_serves ? CloseAnswer::quit : hidesOnClose() ? CloseAnswer::hide : CloseAnswer::ask;
    }
    bool hidesOnClose() const { return !m_label.isEmpty(); }

private:
    PlatformRuntimeHooks& m_hooks;
    bool m_serves = false, m_wasMain = false;
    QString m_label;  ///< that the tray shows; empty: there is no tray icon
    std::optional<bool> m_startsWithComputer;
};
