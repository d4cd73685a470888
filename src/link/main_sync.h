#pragma once
#include "link/journal.h"
#include "link/link_state.h"
#include "link/number_map.h"
#include "link/shop_records.h"
#include "store/app_store.h"

/// What records said on papers and an earlier version of the program dropped, which somebody started here by mistake. It reads
/// the whole journal: let a worker do it.
QList<RecordEdit> formerDropped(const Journal& journal, const ShopData& now);

/// What came of a member's changes.
struct Acceptance {
    QStringList acknowledged;  ///< all of them, by RecordChange::name()
    QStringList refused;       ///< those that could not be read
    QStringList toSend;        ///< numbers of receipts and invoices for which a customer waits who can be reached
};

/// How far a member's records have come.
struct MemberPlace {
    qint64 lastSeq = 0;
    QList<qint64> rows;        ///< as Journal::latestRows() has them
    int term = 0;              ///< of the main computer that it followed last
    bool lacksFields = false;  ///< as MemberSync has it
};

/// The records of a main computer that ends, as far as whoever goes on in its place has them too.
struct LastWord {
    qint64 seq = 0;  ///< of the journal's entry up to which they came
    ShopData records;
};

/// The records as the journal has them; those that are the same are shared with `now`. This reads all of them: let a worker
/// do it.
ShopData recordsIn(const Journal& journal, const ShopData& now);

/// The main computer's half of keeping records in step. Its records are what everybody gets.
///
/// All changes go one way, whoever made them: they are in the store first; once the data file has them they enter the
/// journal; then they are sent. Run this after every change of the store, before a member is welcomed and after accept():
///
///     const MainSync::Found found = sync.find(DateTime::now().toUtc());
///     if (!co_await store.flush()) → say mainBlocked; nothing is lost, the next find() has it all again
///     const auto entries = sync.publish(found);
///     co_await file.save(journal);
///     → send `entries` to every member, the sender included; then the sender's acknowledgement
///
/// Whenever the store was read from the disk again, open the journal again and make this anew: another run was at work.
///
/// Only one such run, or accept(), may be under way at a time. Changes that were accepted but are not in the journal yet are
/// named in the data file, so that after a power cut nothing is taken twice.
class MainSync {
public:
    /// `published` comes from recordsIn(): what was changed while the network was off counts as changed now.
    MainSync(AppStore& store, Journal& journal, NumberMap& numbers, const QString& pcId, ShopData published);
    /// Only to accept() changes, on a PC of any role: the data file hears nothing of this journal.
    MainSync(AppStore& store, Journal& journal, NumberMap& numbers);
    ~MainSync();

    /// The data file is gone or could not be read. Until it was loaded or restored, members hear mainBlocked and
    /// nothing is found: else every PC would lose its records too. A backup that is restored then takes nothing back: what
    /// the journal has since comes back with the next find().
    bool dataMissing() const;
    void bringBackFormer(const QList<RecordEdit>& dropped);  ///< as formerDropped() found them
    /// All that the journal has comes back into the store, where the data is missing. What was done there since stays.
    void bringBack();

    struct Found {
        QList<RecordChange> changes;  ///< not numbered yet
        ShopData records;             ///< all of them, with these changes
    };
    Found find(DateTime at) { return search(at)(); }
    /// The same for a worker to do, when it is much. Meanwhile nothing may be published.
    std::function<Found()> search(DateTime at);
    bool hasMuchToFind() const;  ///< such as a whole shop, whose journal begins
    QList<RecordChange> publish(const Found& found);
    const ShopData& published() const { return m_published; }  ///< the records as of the journal's last entry

    /// `shared` is the last entry that whoever goes on in this one's place has, too.
    LastWord lastWord(qint64 shared) const;
    /// What a member gets with a full copy: which of its edits were taken, and what was changed here since it heard of this
    /// journal last. Whatever else differs was lost here.
    void tellWithFullCopy(JsonWriter& json, const QString& pcId, const MemberPlace& member, const LinkState& own) const;

    /// Merges a member's changes into the store. Throws ShopError or FileError when this PC cannot give out numbers now;
    /// the member then hears mainBlocked and sends all of it again. Save `toSend` before the flush. What the member did since
    /// `connectedAt` got its number at once.
    Acceptance accept(const QString& pcId, const QString& pcName, const QList<RecordChange>& changes, bool keepsFormer = true,
                      const std::optional<DateTime>& connectedAt = {});

    /// A member brought a media file, which its next changes should name. Else it goes again.
    void noteUpload(const QString& pcId, const QString& name) { m_uploads[pcId] << name; }
    void dropUnnamedUploads(const QString& pcId);  ///< also when it comes anew, or left the shop

    /// A member knows entries that the journal lacks: an older copy of the folder may have been put back here. Numbers that
    /// were given out since are on paper, and `next` are the next ones of each series as that member knows them.
    void raiseNumbers(const QList<qint64>& next);

private:
    struct Taken {  ///< a member's change that is in the store, but not in the journal yet
        RecordKey key;
        QString pcId, person;
        DateTime at;
    };

    // Taking changes in (link/accept.cpp).
    class Delivery;

    bool isRestored() const;
    qint64 lastSharedWith(const ShopData& backup) const;
    QList<RecordEdit> editsSince(qint64 shared, const ShopData& backup) const;
    void bringTogether(const ShopData& backup, qint64 shared, const QList<RecordEdit>& edits);
    void noteDeletions();
    bool wasTaken(const QString& pcId, const RecordChange& change) const;
    QByteArray stateToSave() const;
    QByteArray takenText() const;

    AppStore& m_store;
    Journal& m_journal;
    NumberMap& m_numbers;
    const QString m_pcId;
    const int m_loads;
    const bool m_isShops = true;  ///< whose state the data file keeps
    ShopData m_published;
    QList<Taken> m_taken;
    ShopData m_seen;                         ///< the store's records when deletions were last noted
    QHash<RecordKey, QByteArray> m_deleted;  ///< what deleted records were just before, until the journal has it
    QHash<QString, QStringList> m_uploads;   ///< by the member
    QObject m_context;
};
