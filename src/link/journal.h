#pragma once
#include <QCoroTask>
#include <QHash>
#include <memory>

#include "link/record_change.h"

/// Every change of the shop's records in the order in which the main computer took them, each with a rising number.
/// Members ask for what came after the last number they know.
///
/// Each run numbers on from the microsecond in which it began. So a number whose entry was lost, with the file
/// or in a power cut, is never given to another one, and no member skips an entry.
class Journal {
public:
    explicit Journal(DateTime now, QList<RecordChange> entries = {});

    /// Numbers the changes and adds them.
    QList<RecordChange> add(QList<RecordChange> changes);
    void reserve(qsizetype more);  ///< so that adding them piece by piece never moves all

    const QList<RecordChange>& entries() const { return m_entries; }
    QList<RecordChange> since(qint64 seq) const;
    qint64 lastSeq() const { return m_entries.isEmpty() ? 0 : m_entries.last().seq; }
    /// Whether `since(seq)` brings a member up to date that knows everything up to there. Else it needs a full copy: the
    /// entry was dropped long ago, or was lost with what came before it when an older copy of the folder was put back.
    bool reaches(qint64 seq) const;

    const RecordChange* latest(const RecordKey& key) const;  ///< nullptr: none
    QByteArray lastVersion(const RecordKey& key) const;      ///< also of a record that was deleted since
    QByteArray versionAt(const RecordKey& key, qint64 seq) const;
    /// Whether `versionAt(…, seq)` is right for every record: what came before old entries may have been dropped.
    bool remembers(qint64 seq) const;
    /// Whether this PC's change of that time, or a later one of the same record, is in here.
    bool has(const QString& pcId, const RecordKey& key, DateTime at) const;
    /// The records that were changed after that entry, as "list/id". Not those with which the journal began: nobody knows
    /// when they were.
    QStringList changedSince(qint64 seq) const;
    qint64 beginning() const;  ///< its last entry of what was there before; 0: none
    QStringList allRecords() const;  ///< also those, and what was deleted since
    /// The records that were changed since, as they were then. Without those that were not there, and none at all where
    /// that is forgotten.
    QList<RecordChange> versionsBefore(qint64 seq) const;
    /// The last change of each record that came from this PC, by name.
    QStringList takenFrom(const QString& pcId) const;

    /// The numbers of its latest entries, as the first and last of each row without a gap.
    QList<qint64> latestRows() const;
    static void addTo(QList<qint64>& latestRows, qint64 seq);  ///< as a member hears of an entry
    /// The last entry that a copy of this journal has, too, which went its own way; 0: none that is known.
    qint64 lastSharedWith(const QList<qint64>& latestRows) const;
    /// Whether these are the rows of a copy that went its own way before that entry was made.
    static bool partedBefore(qint64 seq, const QList<qint64>& latestRows, DateTime now);

    /// Up to which number the file has the entries.
    qint64 savedSeq() const { return m_saved; }
    void setSaved(qint64 seq) { m_saved = seq; }

    /// Drops what nobody needs any more: entries whose successor is older than 30 days.
    /// The last of each record always stays, and that each PC once changed it, without what it wrote. False: there was nothing
    /// to drop.
    bool prune(DateTime now);

private:
    void index(qsizetype from);
    bool forgetSecrets();

    QList<RecordChange> m_entries;
    qint64 m_next, m_saved;
    DateTime m_prunedTo;  ///< older entries may lack those before them
    QHash<RecordKey, QList<qsizetype>> m_byRecord;
};

/// The journal's file: one entry a line. One call at a time.
class JournalFile {
public:
    static constexpr const char* fileName = "shop_journal.jsonl";
    explicit JournalFile(const QString& path) : m_path(path) {}

    /// Lines that cannot be read are left out. Throws FileError when the file cannot be read at all.
    QCoro::Task<std::unique_ptr<Journal>> open(DateTime now);
    /// Adds what the file lacks, and once a day drops what nobody needs. If that fails, work goes on, and the next call
    /// writes the whole file anew.
    QCoro::Task<> save(Journal& journal);

private:
    const QString m_path;
    bool m_writeAll = false;
    DateTime m_pruned;
};
