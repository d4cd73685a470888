#pragma once
#include <memory>

#include "link/apart_pcs.h"
#include "link/discovery.h"
#include "link/join_desk.h"
#include "link/link_state.h"
#include "link/main_sync.h"
#include "link/web_server.h"

/// Another main computer of the same shop. Only the one of the latest term may be it.
struct OtherMain {
    QString name;
    int term = 0;
    qint64 shared = 0;  ///< the last entry of our journal whose records it has, too; 0: unknown
};

/// The main computer at work: from start() to stop() other PCs can join the shop, and its members stay in step.
class MainHost : public ChangeNotifier {
public:
    /// Takes the first free port from this one on. Throws when there is none, or when the shop's journal cannot be used.
    static QCoro::Task<std::unique_ptr<MainHost>> start(AppStore& store, LinkState& state, int port);
    /// Sends and saves what is pending, then parts from everybody. Call it before the host goes.
    QCoro::Task<> stop();

    int port() const { return m_server.serverPort(); }
    int connected() const { return int(m_sessions.size()); }  ///< members
    bool isConnected(const QString& pcId) const;
    QList<ApartPc> apart(const QString& besides = {}) const;  ///< members that are not
    /// One that knows the shop's keys and is of the same term, or of a later one. Until that is settled nobody gets numbers.
    const std::optional<OtherMain>& rival() const { return m_rival; }
    /// Whether the other one goes on in this one's place.
    bool isReplaced() const { return m_rival && (m_givesWay || m_rival->term > m_state.term); }
    void goOn(int termOfOther);  ///< with the latest term. Throws FileError
    QCoro::Task<> giveWay();     ///< once the other one heard of it, if it can
    /// Another one answered for this shop. Each hears of the other.
    QCoro::Task<> meet(MainPlace place);
    qint64 lastSeq() const { return m_journal->lastSeq(); }
    LastWord lastWord() const { return m_sync->lastWord(m_rival ? m_rival->shared : 0); }
    bool isBlocked() const { return m_isBlocked; }  ///< what a member sent last could not be saved
    bool isClockBehind() const;                     ///< its own newest change lies in the future
    QStringList asideOn() const;                    ///< members that have records which were lost here

    JoinInvite newInvite();  ///< the one before it ends
    bool inviteSpent() const { return m_desk.isSpent(); }
    bool inviteUsed() const { return m_desk.isUsed(); }
    const JoinRequestPtr& pending() const { return m_desk.pending(); }
    /// Nothing happens when the request was answered before. Throws FileError when the PC could not be admitted.
    void answer(JoinRequestPtr request, bool approve);
    /// It is cut off at once. Throws FileError when that could not be saved, and ShopError while it may be the only one that
    /// has some of the shop's records.
    void remove(const QString& pcId);
    /// The data of this PC is missing or could not be read, and the others wait until it is back.
    bool isDataLost() const { return m_sync->dataMissing(); }
    QCoro::Task<> bringBack();               ///< as far as the shop network has it
    int asideOn(const QString& pcId) const;  ///< records that were lost here and this member has
    void fetchAside(const QString& pcId);
    void markSent(const QStringList& numbers);

private:
    struct Session;
    using SessionPtr = std::shared_ptr<Session>;

    MainHost(AppStore& store, LinkState& state);
    QCoro::Task<> openJournal();
    void listen(int port);

    QCoro::Task<> serve(std::shared_ptr<Wire> wire);
    QCoro::Task<SessionPtr> greet(std::shared_ptr<Wire> wire);
    bool noteGreeting(const QString& nonce);
    QCoro::Task<bool> welcome(SessionPtr session);
    QCoro::Task<bool> take(SessionPtr session, Message push);
    void sayBlocked(const SessionPtr& session);
    QCoro::Task<> askForMedia(SessionPtr session);
    void tellMedia(const QString& pcId, const QString& name);
    void tellApart(const SessionPtr& welcomed = {});
    QCoro::Task<bool> publish(SessionPtr asker = {}, Acceptance answer = {});
    QCoro::Task<> look();
    void tellRemoved(const std::shared_ptr<Wire>& wire, const QString& pcId);
    void setToSend(const QStringList& numbers);
    void forget(const SessionPtr& session);
    void saveSeen(const Session& session);

    // Two main computers (link/rivals.cpp).
    QCoro::Task<bool> holdsFolder();  ///< else another run took it, and is this very main computer
    std::optional<PcEntry> known(const QString& pcId) const;
    QCoro::Task<std::optional<Message>> greetMain(MainPlace place, bool givesWay = false);
    QCoro::Task<std::optional<Message>> greetMain(MainPlace place, QString id, QByteArray key, bool givesWay);
    void tellMain(JsonWriter& json) const;  ///< of this one
    void hearOf(const Message& other);      ///< which told of itself

    AppStore& m_store;
    LinkState& m_state;
    JoinDesk m_desk;
    JournalFile m_file;
    NumberMap m_numbers;
    std::unique_ptr<Journal> m_journal;
    int m_loads = 0;  ///< of the store, when it was opened
    std::unique_ptr<MainSync> m_sync;
    WebServer m_server;
    std::unique_ptr<DiscoveryAnswerer> m_discovery;
    QList<SessionPtr> m_sessions;
    QList<ApartPc> m_apart;                      ///< as they were told last
    QHash<QString, QDeadlineTimer> m_greetings;  ///< lately seen, by their nonce
    QFuture<void> m_records;                     ///< those who work on the records wait for each other
    bool m_willLook = false;                     ///< somebody waits there to bring what changed here
    bool m_ends = false;                         ///< nobody begins to work on the records any more
    QTimer m_looking;
    std::optional<OtherMain> m_rival;
    MainPlace m_otherPlace;  ///< where another one answered last
    bool m_meets = false, m_givesWay = false, m_isBlocked = false;
    DateTime m_newest;  ///< change that the journal had when this run began
};
