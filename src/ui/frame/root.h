#pragma once
#include <QDeadlineTimer>
#include <QTimer>

#include "ui/kit/kit.h"

namespace ui {

/// The main window. It shows the first set-up, the staff lock or the shell, as the store says.
class Root : public Screen {
public:
    Root();
    ~Root() override;
    /// Saves and ends the program; asks first when something done here would be lost.
    Flow quit();

protected:
    View build() override;
    bool focusNextPrevChild(bool next) override;
    void keyPressEvent(QKeyEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    Flow goToBackground();
    QWidget* home() const;  ///< what the window shows: the set-up, the lock screen or the shell
    bool mayAppear(const QWidget* from) const;
    Task<bool> mayPart();
    Task<bool> saveOrAsk();
    void followStore();
    bool lockWaits();
    void translate();

    std::shared_ptr<void> m_languageListener;
    QString m_home;  // which one it shows, and in which language
    enum class Home { setup, lock, shell } m_shown = Home::shell;
    QString m_person;         // who signed in last
    bool m_isNobodys = true;  // nobody is signed in, as far as the window knows
    QTimer m_writes;          // while the lock waits for who writes here
    QDeadlineTimer m_lockBy;
    bool m_quitting = false;
};

}  // namespace ui
