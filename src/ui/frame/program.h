#pragma once
#include <memory>

#include "ui/frame/desktop.h"
#include "ui/kit/action.h"

class AppStore;
class ShopLink;

namespace ui {

/// The program from its start to its end: it opens the shop's data, shows the main window, and
/// however it is ended, saves and lets go of the data folder.
class Program : public QObject {
public:
    Program();
    ~Program() override;
    /// Runs until the program is quit; returns its exit code.
    int run();

private:
    Flow start();
    void show(std::unique_ptr<QWidget> window, std::function<void()> quit);
    void prepare();
    void useLanguage(const QString& before = {});
    void useCountry();
    void followSystem();
    void joinNetwork();
    Task<> backUpDay();
    Task<> closeAll();
    Task<> resumeAll();
    void finish();

    const std::shared_ptr<void> m_toolkitTexts;
    std::unique_ptr<AppStore> m_store;
    Desktop m_desktop;
    std::unique_ptr<ShopLink> m_link;
    std::unique_ptr<QWidget> m_window;
    QFuture<void> m_steps;  ///< closing and going on happen one after the other
    bool m_isLogOff = false;
    int m_exitCode = 0;
};

}  // namespace ui
