#pragma once
#include <QTemporaryDir>
#include <deque>
#include <random>

#include "link/main_sync.h"
#include "link/member_sync.h"
#include "support/await.h"
#include "util/json.h"
#include "util/json_writer.h"

/// A PC of the shop with its own folder and clock. It can be killed at any moment, and starts again from its disk.
struct Pc {
    explicit Pc(const QString& id) : id(id) {}
    virtual ~Pc() = default;

    virtual void start();
    virtual void kill() { store.reset(); }
    AppStore* operator->() const {
        atWork();
        return store.get();
    }
    void atWork() const;  ///< its clock counts from now on

    void keepCopy();  ///< of its whole folder, as people make them of a disk
    void putBack();   ///< that copy, if there is one
    std::unique_ptr<QTemporaryDir> copy;

    QSet<QString> files() const;  ///< its media
    int term() const;             ///< how often the shop's main computer changed, as far as it knows
    void setTerm(int term);
    bool save() {
        atWork();
        return !diskFull && await(store->flush());
    }

    const QString id;
    QTemporaryDir folder;
    std::unique_ptr<AppStore> store;
    bool diskFull = false;
    std::chrono::seconds ahead{};  ///< its clock
};

struct MainPc;

/// A session between a member and the main computer. Texts arrive in order, as far as they arrive.
struct Line {
    MainPc& main;
    QString pcId;
    std::deque<QByteArray> up, down;
    bool welcomed = false;
};

struct MemberPc : Pc, MemberClient {
    using Pc::Pc;
    void start() override;
    void kill() override;
    QString nextTempNumber() override;
    bool mainReachable() const override { return line && line->welcomed; }

    void push();
    void hear();  ///< the line's next text

    std::unique_ptr<MemberSync> sync;
    std::shared_ptr<Line> line;
    bool lostEdits = false;  ///< it was to keep a backup before it went on
    QList<ShopData> kept;    ///< these backups, and those before a full copy
};

struct MainPc : Pc {
    using Pc::Pc;
    void start() override;
    void kill() override;
    void replace();  ///< another PC takes its place, with the data alone

    bool publish(Line* asker = nullptr, const Acceptance& answer = {});
    void welcome(MemberPc& member);
    void hear(const std::shared_ptr<Line>& line);  ///< its next text

    std::unique_ptr<NumberMap> numbers;
    std::unique_ptr<JournalFile> file;
    std::unique_ptr<Journal> journal;
    std::unique_ptr<MainSync> sync;
    QList<std::shared_ptr<Line>> lines;
    std::function<void()> moment = [] {};  ///< called between steps that a power cut could part
};

/// One shop with a main computer and members, on a clock that the test moves.
class ShopNetwork {
public:
    explicit ShopNetwork(int members);
    ~ShopNetwork() { setClock(nullptr); }

    void connect(MemberPc& member) { connect(member, main); }
    void connect(MemberPc& member, MainPc& to);
    /// The member loses its line; the main computer may still hear what was on its way.
    void disconnect(MemberPc& member) { member.line.reset(); }
    /// Connects everybody and lets everything arrive.
    void settle();
    /// The owner takes a member out of the shop, and another PC joins, or the same once more.
    void replace(std::unique_ptr<MemberPc>& member, bool isSame = false);
    /// Another PC works with a copy of the main computer's folder, until the two meet. Then it joins as a member.
    void makeTwin();
    MemberPc& joinTwin();
    /// What differs between a PC and the main computer, for a failed test to tell; empty: nothing.
    std::string difference(const Pc& pc) const;

    static inline DateTime now = DateTime::utc(2026, 3, 2, 9);
    static inline std::chrono::seconds ahead{};

    MainPc main{"main"};
    int joined = 0;
    std::vector<std::unique_ptr<MemberPc>> members;
    std::unique_ptr<MainPc> twin;
};
