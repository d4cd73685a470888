#pragma once
#include <QTimer>

#include "ui/check_in/check_in_form.h"

namespace ui {

/// Keeps what is typed into a general check-in within the shop's settings, so that the next
/// one goes on where this one was interrupted. Unlock codes, photos and what concerns the post
/// are never written there. A check-in for a known customer or device has no draft and touches none.
class CheckInDraft {
public:
    explicit CheckInDraft(CheckInForm& form);

    /// Fills the form from the last check-in; false: nothing to go on with. What nobody kept on purpose lasts a day.
    bool restore();
    void saveSoon();
    void save();
    /// The user goes on later, be it after a holiday. Until the program ends also with what no draft holds.
    void pause();
    /// The check-in was finished or given up.
    void end();
    bool isContinued() const { return m_isContinued; }
    /// The next customer comes first: the restored check-in is put aside.
    void startFresh();
    struct Aside {
        QString id, title;
    };
    /// What was put aside and may go on.
    QList<Aside> aside() const;
    /// Takes the place of what the form says, which is put aside in its turn.
    void goOnWith(const QString& id);
    /// Its customer won't come back.
    void forget(const QString& id);

private:
    bool restoreStored();
    void store(const QByteArray& draft);

    CheckInForm& m_form;
    QTimer m_timer;
    bool m_done, m_isContinued = false, m_isKept = false;
};

}  // namespace ui
