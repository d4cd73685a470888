#include "link/main_sync.h"

#include "link/message.h"
#include "models/json_read.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace json = boost::json;

ShopData recordsIn(const Journal& journal, const ShopData& now) {
    QList<RecordEdit> differing;
    QSet<RecordKey> present;
    for (const RecordEdit& record : editsBetween({}, now)) {
        present << record.key;
        const RecordChange* latest = journal.latest(record.key);
        if (!latest || latest->json != record.now) differing << RecordEdit{record.key, {}, latest ? latest->json : QByteArray()};
    }
    for (const RecordChange& entry : journal.entries())
        if (!entry.json.isNull() && !present.contains(entry.key) && journal.latest(entry.key) == &entry)
            differing << RecordEdit{entry.key, {}, entry.json};
    ShopData records = now;
    if (!journal.latest(settingsKey)) records.settings = {};  // these are always there
    putRecords(records, differing);
    return records;
}

QList<RecordEdit> formerDropped(const Journal& journal, const ShopData& now) {
    QHash<RecordKey, QByteArray> records;
    for (const RecordChange& entry : journal.entries())
        if (hasFormer(entry.json))
            records[entry.key] = entry.json;
        else if (const auto known = records.find(entry.key); known != records.end())
            *known = withFormer(entry.key, *known, entry.json);
    QList<RecordEdit> dropped;
    RecordTexts texts(now);
    for (auto record = records.begin(); record != records.end(); ++record) {
        const QByteArray text = texts.find(record.key());
        if (text.isNull() || hasFormer(text) || !hasFormer(*record)) continue;
        if (const QByteArray whole = withFormer(record.key(), *record, text); whole != text)
            dropped << RecordEdit{record.key(), text, whole};
    }
    return dropped;
}

MainSync::MainSync(AppStore& store, Journal& journal, NumberMap& numbers, const QString& pcId, ShopData published)
    : m_store(store),
      m_journal(journal),
      m_numbers(numbers),
      m_pcId(pcId),
      m_loads(store.loads()),
      m_published(std::move(published)),
      m_seen(store.data()) {
    store.onChange(&m_context, [this] { noteDeletions(); });
    if (const QByteArray saved = store.data().link; !saved.isEmpty()) {
        const json::value state = parseJson(std::string_view(saved));
        for (const json::object* o : models::maps(state.as_object().if_contains("taken")))
            m_taken << Taken{.key = {models::text(o->if_contains("col")), models::text(o->if_contains("id"))},
                             .pcId = models::text(o->if_contains("device")),
                             .person = models::text(o->if_contains("person")),
                             .at = models::moment(o->if_contains("at")).value_or(DateTime())};
    }
    store.setLinkState([this] { return stateToSave(); });
    // The data file is to say that it belongs to a journal.
    if (m_journal.entries().isEmpty()) store.saveQuietly();
}

void MainSync::bringBackFormer(const QList<RecordEdit>& dropped) {
    if (dropped.isEmpty() || dataMissing() || isRestored()) return;
    QList<RecordEdit> still = dropped;
    RecordTexts texts(m_store.data());
    still.removeIf([&](const RecordEdit& record) { return texts.find(record.key) != record.before; });  // edited meanwhile
    m_store.editRecords([&](ShopData& data) { putRecords(data, still); });
    m_store.arrived();
}

MainSync::MainSync(AppStore& store, Journal& journal, NumberMap& numbers)
    : m_store(store), m_journal(journal), m_numbers(numbers), m_loads(store.loads()), m_isShops(false), m_seen(store.data()) {}

MainSync::~MainSync() {
    if (m_isShops) m_store.setLinkState([last = stateToSave()] { return last; });
}

QByteArray MainSync::stateToSave() const {
    return dataMissing() || isRestored() || m_loads != m_store.loads() ? m_store.data().link : takenText();
}

QByteArray MainSync::takenText() const {
    JsonWriter out;
    out.beginObject();
    out.key("taken");
    out.beginArray();
    for (const Taken& taken : m_taken) {
        out.beginObject();
        out.key("col").value(taken.key.collection);
        out.key("id").value(taken.key.id);
        out.key("device").value(taken.pcId);
        out.key("person").value(taken.person);
        out.key("at").value(taken.at);
        out.endObject();
    }
    out.endArray();
    write(out.key("journal"), m_journal.latestRows());
    out.endObject();
    return out.take();
}

/// Somebody may edit a record and delete it at once. What the edit moved must be known should the record come back.
void MainSync::noteDeletions() {
    const ShopData& data = m_store.data();
    for (const RecordEdit& edit : editsBetween(m_seen, data))
        if (edit.now.isNull()) m_deleted[edit.key] = edit.before;
    m_seen = data;
}

bool MainSync::hasMuchToFind() const {
    int changed = 0;
    ShopData::eachPair(m_published, m_store.data(), [&](const char*, const auto& published, const auto& list) {
        const auto [from, end, endOfNow] = published.difference(list);
        changed += std::max(end, endOfNow) - from;
    });
    return changed > 1000;
}

std::function<MainSync::Found()> MainSync::search(DateTime at) {
    if (dataMissing()) return [] { return Found(); };
    if (isRestored()) bringBack();
    if (m_journal.entries().isEmpty()) at = DateTime();  // it begins with what was there before
    return [at, &journal = std::as_const(m_journal), data = m_store.data(), published = m_published, changesTaken = m_taken,
            deleted = m_deleted, actor = m_store.actor(), ownId = m_pcId] {
        Found found{.records = data};
        RecordTexts texts(data);
        const auto add = [&](const RecordKey& key, const QByteArray& text, DateTime when, const QString& person,
                             const QString& pcId) {
            const RecordChange* latest = journal.latest(key);
            RecordChange change{
                .key = key, .json = text, .base = latest ? latest->seq : 0, .at = when, .person = person, .pcId = pcId};
            if (const QByteArray known = latest ? latest->json : QByteArray(); text.isNull() && (!latest || !known.isNull()))
                if (change.json = deleted.value(key, known); change.json != known) found.changes << change;
            change.json = text;
            found.changes << change;
        };
        // A member knows its change again in what it gets back, even when that changed nothing here.
        QSet<RecordKey> taken;
        for (const Taken& change : changesTaken) {
            if (journal.has(change.pcId, change.key, change.at)) continue;
            add(change.key, texts.find(change.key), change.at, change.person, change.pcId);
            taken << change.key;
        }
        for (const RecordEdit& edit : editsBetween(published, data))
            if (!taken.contains(edit.key)) add(edit.key, edit.now, at, actor, ownId);
        return found;
    };
}

QList<RecordChange> MainSync::publish(const Found& found) {
    // What the file has by now needs to be remembered no longer.
    if (m_journal.savedSeq() == m_journal.lastSeq())
        m_taken.removeIf([&](const Taken& taken) { return m_journal.has(taken.pcId, taken.key, taken.at); });
    for (const RecordChange& change : found.changes)
        if (change.json.isNull()) m_deleted.remove(change.key);
    m_published = found.records;
    return m_journal.add(found.changes);
}

/// What was done here since another one went on by itself has to reach that one as edits, to be merged with its own.
LastWord MainSync::lastWord(qint64 shared) const {
    LastWord last{m_journal.lastSeq(), m_published};
    if (!m_journal.remembers(shared)) return last;
    last.seq = shared;
    QList<RecordEdit> before;
    for (const RecordChange& entry : m_journal.since(shared))
        before << RecordEdit{entry.key, {}, m_journal.versionAt(entry.key, shared)};
    putRecords(last.records, before);
    return last;
}

void MainSync::tellWithFullCopy(JsonWriter& json, const QString& pcId, const MemberPlace& member, const LinkState& own) const {
    json.key("taken").value(m_journal.takenFrom(pcId));
    if (member.lastSeq <= own.seqBefore || m_journal.reaches(member.lastSeq)) return;  // nothing was lost here
    if (const qint64 shared = m_journal.lastSharedWith(member.rows); shared > 0) {
        json.key("changed").value(m_journal.changedSince(shared));
        write(json.key("before"), m_journal.versionsBefore(shared));
        return;
    }
    const bool isSuccessor = member.term < own.term && own.seqBefore > 0;  // whose journal began when it took over
    // Who followed a copy of the former main computer may have what is older than here, or newer: only what is missing here
    // was lost.
    const bool followedCopy = isSuccessor && Journal::partedBefore(own.seqBefore, member.rows, DateTime::now());
    json.key("changed").value(followedCopy ? m_journal.allRecords()
                                           : m_journal.changedSince(isSuccessor ? own.seqBefore : member.lastSeq));
    if (isSuccessor && !followedCopy) write(json.key("before"), m_journal.versionsBefore(m_journal.beginning()));
}

void MainSync::raiseNumbers(const QList<qint64>& next) {
    AppSettings raised = m_store.settings();
    raiseCounters(raised, next);
    if (raised != m_store.settings()) m_store.updateSettings([&](AppSettings& settings) { settings = raised; });
}

bool MainSync::wasTaken(const QString& pcId, const RecordChange& change) const {
    return m_journal.has(pcId, change.key, change.at) || std::ranges::any_of(m_taken, [&](const Taken& taken) {
               return taken.pcId == pcId && taken.key == change.key && taken.at >= change.at;
           });
}
