#pragma once
#include "link/record_merge.h"
#include "link/shop_records.h"
#include "store/app_store.h"

/// A member's half of keeping records in step: finds what was edited here, and brings what the main computer sends into
/// the store without losing any of it.
///
/// A record that was edited here has up to three versions: the one that the main computer last confirmed, the one that was
/// sent to it and waits for its answer, and the store's own. Only one change per record is under way at a time; the next one
/// is made on the answer. So every edit counts once, whatever gets lost or arrives twice.
///
/// All of this is saved with the records, in the data file: a PC that stops at any moment goes on from a moment
/// that was, and what it does not remember it hears again. Make it as soon as the store is open, and keep it until that closes.
///
///     welcome, changes      receive(…), then send push() if that has any
///     the store changed     send push() if that has any
///     the session ended     disconnected()
class MemberSync {
public:
    MemberSync(AppStore& store, const QString& deviceId);
    ~MemberSync();

    qint64 lastSeq() const { return m_lastSeq; }  ///< of the last entry that the store holds; 0: a full copy is needed
    int waiting();                                ///< records with edits that the main computer has not confirmed

    /// What push() would send now: its media files go first.
    QList<RecordChange> toPush();
    QList<RecordChange> push();
    void disconnected();  ///< what had no answer yet is sent again

    /// Entries of the journal, in their order, up to `seq`; and the answer to a push, if there is one.
    /// Returns how many changes the main computer refused.
    int receive(const QList<RecordChange>& changes, qint64 seq = 0, const QStringList& acknowledged = {},
                const QStringList& refused = {});
    /// A full copy as of `seq`. `taken` is Journal::takenFrom() this PC.
    void receiveAll(const ShopData& all, qint64 seq, const QStringList& taken);

    QStringList missingMedia() const;
    static QStringList mediaOf(const RecordChange& change);

    void leave();  ///< this PC is no member any more

private:
    /// A record with edits that the main computer has not confirmed.
    struct Open {
        QByteArray confirmed;               ///< the main computer's version; null: it has none
        std::optional<RecordVersion> sent;  ///< the one that waits for its answer, made on `confirmed`
        RecordVersion own;                  ///< the store's
        QString person;
        bool underway = false;  ///< `sent` left in this session
        bool refused = false;   ///< rests until it is edited again
    };
    struct Answer {
        QByteArray json;
        DateTime at;
        std::optional<DateTime> takenUpTo;  ///< it has our edits up to then
    };

    void start();
    void findEdits();
    QByteArray settle(const RecordKey& key, Open& open, const Answer& answer);
    void apply(ShopData data);
    QByteArray stateToSave();

    AppStore& m_store;
    const QString m_deviceId;
    int m_loads = 0;
    qint64 m_lastSeq = 0;
    ShopData m_seen;  ///< the store's records when edits were last looked for
    QHash<RecordKey, Open> m_open;
};
