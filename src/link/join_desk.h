#pragma once
#include <QCoroTask>
#include <QDeadlineTimer>
#include <functional>
#include <memory>

#include "link/crypto.h"
#include "link/join_invite.h"
#include "link/wire.h"
#include "util/change_notifier.h"

/// A PC that waits for the owner's answer. Both screens show the digits: only when they are the same does
/// nobody sit in between.
struct JoinRequest {
    QString name, platform, digits;
    QByteArray pcKey;  ///< that the PC will have
    int invite = 0;    ///< which one it came with
    std::shared_ptr<Wire> wire;
};
using JoinRequestPtr = std::shared_ptr<const JoinRequest>;

/// Where PCs ask to join the shop. An invite is good for one of them and for JoinInvite::Life; guessing uses it up.
class JoinDesk : public ChangeNotifier {
public:
    explicit JoinDesk(LinkKeys keys);

    QString newCode();
    bool isSpent() const { return m_spent; }                                  ///< by wrong codes or failed attempts
    bool isUsed() const { return m_invite && m_code.isEmpty() && !m_spent; }  ///< a PC joined with it
    /// Whether a PC that searches for us has the right code. It may not try for ever.
    bool isFoundBy(const QByteArray& code);

    /// Talks to a PC from its first message to the end. `hasCode` is called once it has shown the code.
    QCoro::Task<> serve(std::shared_ptr<Wire> wire, std::function<void()> hasCode);

    const JoinRequestPtr& pending() const { return m_pending; }
    /// Takes the request for an answer; false when it was answered or withdrawn already, or its code no longer counts.
    bool accept(JoinRequestPtr request);
    void deny(JoinRequestPtr request);
    void endInvite();  ///< a PC joined with it
    static void refuse(const std::shared_ptr<Wire>& wire, const char* reason = nullptr);

private:
    bool isInviting() const { return !m_code.isEmpty() && !m_until.hasExpired(); }
    bool isValid(const QByteArray& code) const { return isInviting() && sameText(code, m_code); }
    void countFailure(int invite);
    void spend();
    void setPending(JoinRequestPtr request);

    const LinkKeys m_keys;
    QByteArray m_code;  ///< empty: no invite
    QDeadlineTimer m_until;
    int m_invite = 0;  ///< counts them
    int m_wrongCodes = 0, m_missedSearches = 0, m_started = 0, m_failed = 0;
    bool m_spent = false;
    JoinRequestPtr m_pending;
    QTimer m_expiry;
};
