#pragma once
#include <QWidget>
#include <memory>

struct JoinRequest;  // link/join_desk.h

namespace ui {

/// Shows the owner who wants to join the shop, for as long as the shell is there.
class JoinRequestWatcher : public QObject {
public:
    explicit JoinRequestWatcher(QWidget* shell);

private:
    void look();

    QWidget* const m_shell;
    std::shared_ptr<const JoinRequest> m_shown;
};

}  // namespace ui
