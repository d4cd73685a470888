#pragma once
#include "link/record_merge.h"
#include "link/shop_records.h"
#include "store/app_store.h"

/// A member's half of keeping records in step: finds what was edited here, and brings what the main computer sends into
/// the store without losing any of it.
///
/// A record that was edited here has up to three versions: the one that the main computer last confirmed, the one that was
/// pushed and waits for its answer, and the store's own. Only one push is under way at a time, with all that is open; the
/// next one is made on its answer. So every edit counts once, and no document arrives without the stock that it took.
///
/// All of this is saved with the records, in the data file. A PC that stops at any moment goes on from a moment that was,
/// and learns from the welcome what had arrived. For that the main computer must take nothing from older sessions
/// of this PC once it has welcomed it anew.
///
/// Make it as soon as the store is open, and keep it until that closes.
///
///     welcome               resume(…) or resumeWith(…), then send push()
///     changes               receive(…), then send push() if that has any
///     the store changed     send push() if that has any
class MemberSync {
public:
    MemberSync(AppStore& store, const QString& pcId);
    ~MemberSync();

    qint64 lastSeq() const { return m_lastSeq; }  ///< of the last entry that the store holds; 0: a full copy is needed
    /// Journal::latestRows() as of lastSeq(). Each welcome brings them; set them with its records.
    const QList<qint64>& rows() const { return m_rows; }
    void setRows(const QList<qint64>& rows) { m_rows = rows; }
    /// An earlier version of the program kept the records: a full copy brings the fields that it didn't know.
    bool lacksFields() const { return m_fields != knownFields(); }
    /// Whether its program keeps what papers said before an edit. An earlier one doesn't, and this PC then keeps its own, which
    /// goes there once that is updated. Tell it with each welcome, before resume().
    void followMain(bool keepsFormer);
    int waiting();  ///< records with edits that the main computer has not confirmed

    /// What push() would send now: its media files go first.
    QList<RecordChange> toPush();
    QList<RecordChange> push();

    /// Whether resume() with these would drop edits that the main computer had once and lost: older copies of both folders
    /// were put back. Keep a backup before.
    bool wouldLoseEdits(const QList<RecordChange>& changes);
    /// A session begins: the journal's entries after lastSeq(), up to `seq`.
    void resume(const QList<RecordChange>& changes, qint64 seq);
    /// The same with a full copy as of `seq`. `taken` is Journal::takenFrom() this PC, `changed` is changedSince() the last
    /// entry that both know, and `before` what these records were then; without `changed` nothing can be put aside.
    void resumeWith(ShopData all, qint64 seq, const QStringList& taken, const std::optional<QStringList>& changed = {},
                    const QList<RecordChange>& before = {});
    /// New entries of the journal, in their order, and the answer to a push, if there is one.
    /// Returns how many changes the main computer refused.
    int receive(const QList<RecordChange>& changes, const QStringList& acknowledged = {}, const QStringList& refused = {});

    /// Those that the main computer does not have yet, as its own version of the record doesn't name them.
    QStringList newMediaOf(const RecordChange& change) const;

    /// How many records the main computer lost that this PC had: an older copy of that one's folder was put back, or another
    /// PC took its place.
    int putAside() const { return int(m_aside.size()); }
    QStringList asideNames() const;
    /// They come back as edits of this PC, with what they move. A PC that becomes the main computer gives out numbers.
    void takeBack(bool givesNumbers = false);
    void dropAside();

    ShopData withAside();  ///< all that this PC has

    QByteArray state();  ///< as the data file keeps it
    void leave();        ///< this PC is no member any more

    /// What a PC that joins its own shop once more keeps from before, for the data file: what it edited and nobody took.
    QByteArray carriedOver(const QString& pcId);
    /// The same for a PC that was taken out of the shop and keeps no more of it: neither settings nor passcodes.
    QByteArray unsent();
    static QByteArray comingBack(const QByteArray& unsent, const QString& pcId);
    QStringList mediaOfEdits() const;
    /// The same for one that was the main computer: its journal ended with `seq`, and these edits are not in there.
    static QByteArray carriedOver(const QString& pcId, qint64 seq, const QList<RecordEdit>& edits, const QString& person);

private:
    struct Sent : RecordVersion {
        QByteArray before;       ///< what it was made on
        RecordVersion expected;  ///< what the main computer will make of it, as far as we know
    };
    /// A record with edits that the main computer has not confirmed.
    struct Open {
        QByteArray confirmed;        ///< the main computer's version; null: it has none
        std::optional<Sent> sent;    ///< waits for the answer
        QList<RecordVersion> saved;  ///< the store's whenever this PC started since; any of them may have been sent, too
        RecordVersion own;           ///< the store's
        /// Of the settings: what others had made of them here before whoever changed them last. Each has rights of their own.
        QList<RecordVersion> earlier;
        bool refused = false;  ///< rests until it is edited again
        bool isGone = false;   ///< the main computer deleted it, and its media files
    };
    struct Answer : RecordVersion {
        std::optional<DateTime> takenUpTo;  ///< it has our edits up to then
        bool has(const RecordVersion& version) const { return takenUpTo && *takenUpTo >= version.at; }
    };
    class Arrivals;

    void start();
    void putAsideFrom(const ShopData& all, const QStringList& changed, const QList<RecordChange>& before);
    void moveAside(const ShopData& before);
    void settleAside();
    void findEdits();
    void welcomed(DateTime takenUpTo);
    void resumed();
    void renewTimes(DateTime after, DateTime upTo);

    AppStore& m_store;
    const QString m_pcId;
    int m_loads = 0;
    qint64 m_lastSeq = 0;
    QList<qint64> m_rows;
    QString m_fields;     ///< knownFields() of the program that got the last full copy
    DateTime m_lastEdit;  ///< rises with every edit, whatever the clock does: edits are known by their time
    DateTime m_sentUpTo;  ///< no later edit can have reached the main computer
    ShopData m_seen;      ///< the store's records when edits were last looked for
    QHash<RecordKey, Open> m_open;
    bool m_underway = false;  ///< a push waits for its answer
    bool m_isCarriedOver = false;
    bool m_comesBack = false;  ///< to the shop that it was taken out of
    bool m_mainKeepsFormer = true;
    QSet<RecordKey> m_formerHere;  ///< records of which only this PC knows what papers said
    bool m_knowsShop = false;  ///< else its settings are those of a first start
    QList<RecordChange> m_aside;  ///< made on what the main computer has
    std::unique_ptr<QObject> m_listener = std::make_unique<QObject>();
};
