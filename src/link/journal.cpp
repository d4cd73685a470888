/*
 * Keeps the changes to the shop's records as a list with rising numbers, plus an index from a
 * record to the positions of its entries. Queries rest on both orders: by number they use binary
 * search, by record they walk the positions from oldest to newest. Rows of unbroken numbers let
 * two journals find the last entry they share. JournalFile stores one JSON object per line,
 * appends what is new, and writes the whole file again after pruning, damage or a failed write.
 */
#include "link/journal.h"

#include <QSet>

#include "link/shop_records.h"
#include "util/files.h"
#include "util/json.h"
#include "util/json_writer.h"
#include "util/worker.h"

static constexpr int kDaysKept = 30;  // of entries that others followed

Journal::Journal(DateTime now, QList<RecordChange> entries) : m_entries(std::move(entries)) {
    m_saved = lastSeq();
    // New numbers start at the clock in microseconds, or right after the last entry if the clock
    // is behind: with 500 as the last, a clock at 400 gives 501 and one at 900 gives 900. So they
    // rise even when the clock was set back, and a restart usually leaves a gap, which
    // latestRows() uses.
    m_next = std::max(m_saved + 1, now.micros());
    index(0);
}

void Journal::index(qsizetype from) {
    // Positions are added in rising order, so the last one of a record is its latest entry.
    for (qsizetype i = from; i < m_entries.size(); ++i) m_byRecord[m_entries[i].key] << i;
}

QList<RecordChange> Journal::add(QList<RecordChange> changes) {
    for (RecordChange& change : changes) {
        change.seq = m_next++;
        change.before = change.last = {};  // the entries before it tell
    }
    const qsizetype from = m_entries.size();
    m_entries << changes;
    index(from);
    return changes;
}

void Journal::reserve(qsizetype more) {
    m_entries.reserve(m_entries.size() + more);
    m_byRecord.reserve(m_byRecord.size() + more);
}

QList<RecordChange> Journal::since(qint64 seq) const {
    const auto first = std::ranges::upper_bound(m_entries, seq, {}, &RecordChange::seq);
    return m_entries.mid(first - m_entries.begin());
}

// The very entry must be there; a number that falls into a gap or was pruned doesn't count.
bool Journal::reaches(qint64 seq) const { return seq > 0 && std::ranges::binary_search(m_entries, seq, {}, &RecordChange::seq); }

// The pointer leads into m_entries, so it is good until entries are added or pruned. nullptr: no
// entry.
const RecordChange* Journal::latest(const RecordKey& key) const {
    const auto found = m_byRecord.constFind(key);
    return found == m_byRecord.constEnd() ? nullptr : &m_entries[found->last()];
}

QByteArray Journal::lastVersion(const RecordKey& key) const {
    QByteArray version;
    // Skips deletions, so a deleted record still gives what it last held.
    for (qsizetype i : m_byRecord.value(key))
        if (!m_entries[i].json.isNull()) version = m_entries[i].json;
    return version;
}

// Null when the record had no entry by then or was deleted.
QByteArray Journal::versionAt(const RecordKey& key, qint64 seq) const {
    QByteArray version;
    for (qsizetype i : m_byRecord.value(key)) {
        if (m_entries[i].seq > seq) break;
        version = m_entries[i].json;
    }
    return version;
}

bool Journal::remembers(qint64 seq) const {
    // prune() drops an entry only if a later one of the same record is older than m_prunedTo. If
    // none after `seq` is that old, the versions that stood at `seq` are still here.
    return reaches(seq) && std::ranges::none_of(since(seq), [&](const RecordChange& entry) { return entry.at < m_prunedTo; });
}

bool Journal::has(const QString& pcId, const RecordKey& key, DateTime at) const {
    return std::ranges::any_of(m_byRecord.value(key),
                               [&](qsizetype i) { return m_entries[i].pcId == pcId && m_entries[i].at >= at; });
}

QStringList Journal::changedSince(qint64 seq) const {
    QSet<QString> names;
    for (const RecordChange& entry : since(seq))
        if (entry.at != DateTime()) names << entry.key.name();
    return names.values();
}

qint64 Journal::beginning() const {
    const auto end = std::ranges::find_if(m_entries, [](const RecordChange& entry) { return entry.at != DateTime(); });
    // The undated entries at the start come before the first real change; this is the number of
    // the last of them, or 0 without any.
    return end == m_entries.begin() ? 0 : std::prev(end)->seq;
}

QStringList Journal::allRecords() const {
    QStringList names;
    for (auto record = m_byRecord.keyBegin(); record != m_byRecord.keyEnd(); ++record) names << record->name();
    return names;
}

QList<RecordChange> Journal::versionsBefore(qint64 seq) const {
    if (!remembers(seq)) return {};
    QHash<RecordKey, RecordChange> versions;
    // A record that didn't exist at `seq` has no version then and is left out.
    for (const RecordChange& entry : since(seq))
        if (const QByteArray version = versionAt(entry.key, seq); !version.isNull())
            versions[entry.key] = {.key = entry.key, .json = version};
    return versions.values();
}

QStringList Journal::takenFrom(const QString& pcId) const {
    QHash<RecordKey, QString> last;
    for (const RecordChange& entry : m_entries)
        if (entry.pcId == pcId) last[entry.key] = entry.name();
    return last.values();
}

QList<qint64> Journal::latestRows() const {
    constexpr qsizetype mostNumbers = 200;  // strangers read no long messages
    QList<qint64> rows;
    const RecordChange *const all = m_entries.constData(), *end = all + m_entries.size();
    while (end != all && rows.size() < mostNumbers) {
        // As numbers rise, none is missing between two entries that stand as far apart as their numbers.
        const RecordChange* const last = end - 1;
        // A larger distance in numbers than in positions means a gap in between. With 5, 6, 9, 10
        // the last is 10: 9 is one away in both, but 6 is four numbers and two positions away, so
        // the row starts at 9. The result is 9, 10, 5, 6: pairs of first and last, newest first.
        end = std::partition_point(all, last, [&](const RecordChange& entry) { return last->seq - entry.seq > last - &entry; });
        rows << end->seq << last->seq;
    }
    return rows;
}

void Journal::addTo(QList<qint64>& latestRows, qint64 seq) {
    // To 9, 10, 5, 6 the number 11 gives 9, 11, 5, 6, while 20 starts a row of its own in front:
    // 20, 20, 9, 10, 5, 6.
    if (latestRows.size() > 1 && latestRows[1] + 1 == seq)
        latestRows[1] = seq;
    else
        latestRows = QList{seq, seq} + latestRows;
}

qint64 Journal::lastSharedWith(const QList<qint64>& latestRows) const {
    const QList<qint64> own = this->latestRows();
    qint64 shared = 0;
    for (qsizetype i = 0; i + 1 < own.size(); i += 2)
        for (qsizetype j = 0; j + 1 < latestRows.size(); j += 2)
            if (own[i] == latestRows[j])  // else two runs only began at about the same time
                shared = std::max(shared, std::min(own[i + 1], latestRows[j + 1]));
    // Rows 5 to 9 here and 5 to 7 there share up to 7; 0 means nothing in common.
    return shared;
}

bool Journal::partedBefore(qint64 seq, const QList<qint64>& latestRows, DateTime now) {
    // An older one may only have been dropped there. A number is no later than its entry.
    if (DateTime::fromMicros(seq, true) < now.dayAfter(-kDaysKept)) return false;
    // With the newest first, the first row that starts at or before `seq` is the one that could
    // hold it. For 9, 10, 5, 6 the number 7 falls behind the row 5 to 6: true. For 6 it is false.
    for (qsizetype i = 0; i + 1 < latestRows.size(); i += 2)
        if (latestRows[i] <= seq) return latestRows[i + 1] < seq;
    return false;
}

/// At the hand-over a passcode is deleted, and then the entries from before keep none either. False: there was none.
bool Journal::forgetSecrets() {
    // Searches the text instead of parsing each entry, so it depends on the exact form in which
    // the JSON is written.
    const auto hasSecret = [](const RecordChange& entry) {
        return !entry.json.isNull() &&
               !(entry.json.contains(R"("unlockCode":"")") && entry.json.contains(R"("unlockPattern":"")"));
    };
    bool any = false;
    for (const QList<qsizetype>& entries : std::as_const(m_byRecord)) {
        const RecordChange latest = m_entries.at(entries.last());
        if (latest.key.collection != "jobs" || latest.json.isNull() || hasSecret(latest)) continue;
        // The job is parsed only if one of its entries has a secret, since that costs more than
        // the search.
        const bool isOver = std::ranges::any_of(entries, [&](qsizetype i) { return hasSecret(m_entries.at(i)); }) &&
                            !isOpen(Job::fromJson(parseJson(std::string_view(latest.json)).as_object()).status);
        for (const qsizetype i : entries)
            if (isOver && hasSecret(m_entries.at(i))) {
                m_entries[i].json = ownForm(latest.key, m_entries.at(i).json, false);
                any = true;
            }
    }
    return any;
}

bool Journal::prune(DateTime now) {
    m_prunedTo = std::max(m_prunedTo, now.dayAfter(-kDaysKept));
    QSet<RecordKey> followed;                  // by an old entry
    QSet<std::pair<RecordKey, QString>> seen;  // and who made one
    QList<RecordChange> kept;
    bool forgot = forgetSecrets();
    // Goes from the newest back. With 30 days kept, and changes by A 10 days ago, B 40 and C 50:
    // A's and B's stay whole, as B's is what stood when the period began, and C's stays without
    // its JSON. Had A made the oldest one, it would go, since A has a newer entry.
    for (qsizetype i = m_entries.size() - 1; i >= 0; --i) {
        const RecordChange& entry = m_entries.at(i);
        const std::pair author(entry.key, entry.pcId);
        if (!followed.contains(entry.key)) {
            kept << entry;
        } else if (!seen.contains(author)) {
            kept << entry;  // its PC learns from it that the change arrived; what it wrote may name who was deleted since
            // Counts as a change only if there was JSON to drop, so the next pruning doesn't cause
            // another full write for it.
            forgot |= !std::exchange(kept.last().json, {}).isNull();
        }
        seen << author;
        if (entry.at < m_prunedTo) followed << entry.key;
    }
    if (!forgot && kept.size() == m_entries.size()) return false;
    std::ranges::reverse(kept);
    m_entries = std::move(kept);
    // Positions have shifted, so the index is built anew.
    m_byRecord.clear();
    index(0);
    return true;
}

namespace {

QByteArray linesOf(const QList<RecordChange>& entries) {
    QByteArray lines;
    for (const RecordChange& entry : entries) {
        JsonWriter line;
        toJson(line, entry);
        lines += line.take() + '\n';
    }
    return lines;
}

struct Lines {
    QList<RecordChange> entries;
    bool damaged = false;
};

Lines readLines(const QString& path) {
    Lines lines;
    QFile file(path);
    if (!file.exists()) return lines;
    // Throws instead of giving an empty journal, which would pass for one without history.
    if (!file.open(QFile::ReadOnly)) throw FileError(path, file.errorString());
    while (!file.atEnd()) {
        const QByteArray line = file.readLine();
        if (file.error() != QFile::NoError) throw FileError(path, file.errorString());
        if (line.trimmed().isEmpty()) continue;
        try {
            const boost::json::value entry = parseJson(std::string_view(line));
            if (!entry.is_object()) throw JsonError("not a record");
            lines.entries << RecordChange::fromJson(entry.get_object());
        } catch (const JsonError&) {
            lines.damaged = true;
        }
        // A last line without its line break counts as damaged even if it parsed: the next entry
        // would be appended to the same line.
        lines.damaged |= !line.endsWith('\n');
    }
    return lines;
}

void appendTo(const QString& path, const QByteArray& lines) {
    QFile file(path);
    if (!file.open(QFile::Append)) throw FileError(path, file.errorString());
    file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
    writeAll(file, lines);
    // The caller marks the entries as saved after this, so they have to be on the disk by then.
    syncToDisk(file);
}

}  // namespace

QCoro::Task<std::unique_ptr<Journal>> JournalFile::open(DateTime now) {
    std::unique_ptr<Journal> journal;
    m_writeAll = co_await onWorker([&, path = m_path] {
        Lines lines = readLines(path);
        journal = std::make_unique<Journal>(now, std::move(lines.entries));
        return lines.damaged;
    });
    // Makes save() prune at once, whatever day this object last did so.
    m_pruned = {};
    co_await save(*journal);
    co_return journal;
}

QCoro::Task<> JournalFile::save(Journal& journal) {
    if (const DateTime now = DateTime::now(); !sameDay(now, m_pruned)) {
        m_pruned = now;
        Journal pruned = journal;
        m_writeAll |= co_await onWorker([&] {
            // Whoever was off for months may have yet to hear that another PC took its place, and needs what came before.
            const auto newest = std::ranges::max_element(pruned.entries(), {}, &RecordChange::at);
            return newest != pruned.entries().end() && pruned.prune(std::min(now, newest->at));
        });
        journal = std::move(pruned);
    }
    // Taken before the write, together with the entries: what is added during it has a higher
    // number and waits for the next save.
    const qint64 last = journal.lastSeq();
    if (!m_writeAll && last == journal.savedSeq()) co_return;
    const QList<RecordChange> missing = m_writeAll ? journal.entries() : journal.since(journal.savedSeq());
    try {
        co_await onWorker([path = m_path, all = m_writeAll, missing] {
            all ? writeFile(path, linesOf(missing), {.ownerOnly = true}) : appendTo(path, linesOf(missing));
        });
        m_writeAll = false;
        journal.setSaved(last);
    } catch (const FileError& error) {
        // The error ends here. The saved number stays as it was, and the next save writes the
        // whole file.
        m_writeAll = true;  // half a line may stand there
        qWarning("shop link: journal: %s", error.what());
    }
}
