#pragma once
#include "link/joining.h"
#include "link/main_host.h"
#include "link/main_runtime.h"
#include "link/member_link.h"

/// How this PC stands in the shop network, as the screens show it.
struct LinkView {
    LinkRole role = LinkRole::solo;
    std::optional<MemberConnection> connection;  ///< of a member, or of one that was just removed
    int waiting = 0;                             ///< a member's changes that the main computer does not have yet
    int devices = 0;                             ///< members that are connected to this main computer
    JoinRequestPtr pending;                      ///< a device that waits for the owner's answer
    QString mainName;
    bool otherMain = false;    ///< another PC answers as the main computer of this shop
    QStringList toSend;        ///< numbers of receipts that customers still wait for
    bool mainBlocked = false;  ///< this main computer cannot save, so its members wait
    bool inviteSpent = false;  ///< by wrong codes or failed attempts
    bool inviteUsed = false;   ///< a device joined with it
    QString removalBackup;     ///< what was on this PC when it was removed from its shop

    bool operator==(const LinkView&) const = default;
};

/// The shop network of this PC: alone, as the shop's main computer, or as a member of it. One for the whole run.
/// What fails on a user's request is thrown, with a message to show; what fails by itself is tried again.
class ShopLink : public QObject {
public:
    /// As soon as the store is open, so that no edit is missed. Throws FileError when this PC's place in the network cannot be
    /// read.
    static std::unique_ptr<ShopLink> start(AppStore& store, PlatformRuntimeHooks& hooks);
    ~ShopLink() override;

    const LinkView& view() const { return m_view; }
    /// Calls `listener` after every change of the view for as long as `owner` lives.
    template <class Listener>
    void onChange(const QObject* owner, Listener listener) {
        connect(&m_notifier, &ChangeNotifier::changed, owner, std::move(listener));
    }

    // ── Joining a shop ──────────────────────────────────────────────────────────────
    /// Ends when this PC is a member. `showDigits` gets the four digits that the owner compares. Throws JoinError.
    QCoro::Task<> join(JoinInvite invite, QString deviceName, std::function<void(const QString&)> showDigits);
    void cancelJoin();

    // ── The main computer ───────────────────────────────────────────────────────────
    QCoro::Task<JoinInvite> addDevice();  ///< a new invite; the one before it ends
    void answerJoin(JoinRequestPtr request, bool approve);
    void removeDevice(const QString& deviceId);
    QList<DeviceEntry> devices() const;              ///< members, in the order in which they joined; none on a member
    MainHost* host() const { return m_host.get(); }  ///< nullptr while this PC serves nobody

    const QStringList& receiptsToSend() const { return m_view.toSend; }
    void markSent(const QString& number);

    // ── With the program ────────────────────────────────────────────────────────────
    CloseAnswer closeRequested() const { return m_runtime.closeRequested(); }
    QCoro::Task<> resume();
    QCoro::Task<> close();  ///< before the store closes

private:
    ShopLink(AppStore& store, PlatformRuntimeHooks& hooks);

    QCoro::Task<> follow();
    void load();
    QCoro::Task<> startHost();
    QCoro::Task<> stopAll();
    void makeMember();
    void refresh();
    LinkView look() const;

    AppStore& m_store;
    MainRuntime m_runtime;
    LinkState m_state;
    std::unique_ptr<MainHost> m_host;
    std::unique_ptr<MemberLink> m_member;
    int m_port = kLinkPort;
    bool m_inviting = false;  ///< on its own so far, but open to others
    bool m_closed = false, m_rests = false;
    bool m_wasElsewhere = false;  ///< another run of the program had the data
    bool m_warned = false;        ///< that closing the window ends the program
    QFuture<void> m_steps;        ///< changes of role go one after the other
    QList<CancelPtr> m_joins;
    LinkView m_view;
    ChangeNotifier m_notifier;
};
