#include "link/member_sync.h"

#include "l10n/l10n.h"
#include "models/json_read.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace json = boost::json;

MemberSync::MemberSync(AppStore& store, const QString& deviceId) : m_store(store), m_deviceId(deviceId) {
    start();
    store.setLinkState([this] { return stateToSave(); });
}

MemberSync::~MemberSync() {
    m_store.setLinkState([last = stateToSave()] { return last; });
}

void MemberSync::start() {
    m_loads = m_store.loads();
    m_seen = m_store.data();
    m_lastSeq = 0;
    m_open.clear();
    if (m_seen.link.isEmpty()) return;
    const json::value saved = parseJson(std::string_view(m_seen.link));
    const json::object& state = saved.as_object();
    if (const json::value* seq = state.if_contains("seq"); seq && seq->is_int64()) m_lastSeq = seq->get_int64();
    for (const json::object* o : models::maps(state.if_contains("open"))) {
        const json::value *first = o->if_contains("first"), *later = o->if_contains("later");
        if (!first || !first->is_object()) continue;
        // Any of it may have been sent before this PC stopped.
        const RecordChange sent = RecordChange::fromJson(first->get_object());
        const RecordChange own = later && later->is_object() ? RecordChange::fromJson(later->get_object()) : sent;
        m_open.insert(sent.key, {.confirmed = sent.before, .sent = {{sent.json, sent.at}}, .own = {own.json, own.at}, .person = own.person});
    }
}

QByteArray MemberSync::stateToSave() {
    findEdits();
    JsonWriter out;
    out.beginObject();
    out.key("seq").value(m_lastSeq);
    out.key("open");
    out.beginArray();
    for (auto i = m_open.constBegin(); i != m_open.constEnd(); ++i) {
        const auto change = [&](const RecordVersion& version, const QByteArray& before) {
            return RecordChange{.key = i.key(), .json = version.json, .before = before, .at = version.at, .person = i->person};
        };
        out.beginObject();
        toJson(out.key("first"), change(i->sent.value_or(i->own), i->confirmed));
        if (i->sent && i->sent->at != i->own.at) toJson(out.key("later"), change(i->own, {}));
        out.endObject();
    }
    out.endArray();
    out.endObject();
    return out.take();
}

void MemberSync::findEdits() {
    if (m_loads != m_store.loads()) return start();  // another run worked on the data; it noted its edits with it
    const DateTime now = DateTime::now().toUtc();
    const ShopData data = m_store.data();
    for (const RecordEdit& edit : editsBetween(m_seen, data)) {
        const auto known = m_open.find(edit.key);
        Open& open = known != m_open.end() ? *known : *m_open.insert(edit.key, {.confirmed = edit.before});
        open.own = {edit.now, std::max(now, open.own.at + std::chrono::microseconds(1))};
        open.person = m_store.actor();
        open.refused = false;
        if (!open.sent && open.own.json == open.confirmed) m_open.remove(edit.key);
    }
    m_seen = data;
}

int MemberSync::waiting() {
    findEdits();
    return int(m_open.size());
}

QList<RecordChange> MemberSync::toPush() {
    findEdits();
    QList<RecordChange> changes;
    for (auto i = m_open.constBegin(); i != m_open.constEnd(); ++i) {
        if (i->underway || i->refused) continue;
        const RecordVersion& next = i->sent ? *i->sent : i->own;
        changes << RecordChange{.key = i.key(),
                                .json = next.json,
                                .before = i->confirmed,
                                .base = m_lastSeq,
                                .at = next.at,
                                .person = i->person,
                                .device = m_deviceId};
    }
    std::ranges::sort(changes, {}, &RecordChange::at);
    return changes;
}

QList<RecordChange> MemberSync::push() {
    const QList<RecordChange> changes = toPush();
    for (const RecordChange& change : changes) {
        Open& open = m_open[change.key];
        open.sent = {change.json, change.at};
        open.underway = true;
    }
    return changes;
}

void MemberSync::disconnected() {
    for (Open& open : m_open) open.underway = false;
}

/// Brings a record with open edits onto the main computer's new version, and returns what the store is to hold.
QByteArray MemberSync::settle(const RecordKey& key, Open& open, const Answer& answer) {
    const auto onto = [&](const QByteArray& before, const RecordVersion& ours, const QByteArray& main) {
        const QByteArray merged = mergeRecord(key.collection, before, ours, {main, answer.at});
        return merged.isNull() ? merged : ownForm(key, merged);
    };
    const auto has = [&](const RecordVersion& version) { return answer.takenUpTo && *answer.takenUpTo >= version.at; };
    if (has(open.own)) {
        open.own.json = answer.json;
        open.sent.reset();
    } else if (open.sent && has(*open.sent)) {
        open.own.json = onto(open.sent->json, open.own, answer.json);
        open.sent.reset();
    } else if (open.sent) {
        const QByteArray sent = onto(open.confirmed, *open.sent, answer.json);
        open.own.json = onto(open.sent->json, open.own, sent);
        open.sent->json = sent;
    } else {
        open.own.json = onto(open.confirmed, open.own, answer.json);
    }
    if (!open.sent) open.underway = false;
    open.confirmed = answer.json;
    return open.own.json;
}

int MemberSync::receive(const QList<RecordChange>& changes, qint64 seq, const QStringList& acknowledged, const QStringList& refused) {
    findEdits();
    QHash<RecordKey, QByteArray> arrived;
    QList<RecordKey> inOrder;
    const auto put = [&](const RecordKey& key, const QByteArray& json) {
        if (!arrived.contains(key)) inOrder << key;
        arrived[key] = json;
    };
    const auto answer = [&](const RecordKey& key, const Answer& answer) {
        const auto open = m_open.find(key);
        if (open == m_open.end()) return put(key, answer.json);
        const QByteArray before = open->own.json;
        if (settle(key, *open, answer) != before) put(key, open->own.json);
        if (!open->sent && open->own.json == open->confirmed) m_open.erase(open);
    };

    for (const RecordChange& change : changes) {
        m_lastSeq = std::max(m_lastSeq, change.seq);
        const QByteArray json = ownForm(change.key, change.json);
        if (!isSynced(change.key) || (json.isNull() && !change.json.isNull())) continue;
        answer(change.key, {json, change.at, change.device == m_deviceId ? std::optional(change.at) : std::nullopt});
    }
    m_lastSeq = std::max(m_lastSeq, seq);

    int refusals = 0;
    const QList<RecordKey> open = acknowledged.isEmpty() ? QList<RecordKey>() : m_open.keys();
    for (const RecordKey& key : open) {
        Open& record = m_open[key];
        if (!record.sent) continue;
        const QString name = RecordChange{.key = key, .at = record.sent->at}.name();
        if (refused.contains(name)) {
            ++refusals;
            record.refused = record.own.at == record.sent->at;
            record.sent.reset();
            record.underway = false;
        } else if (acknowledged.contains(name)) {
            answer(key, {record.confirmed, record.sent->at, record.sent->at});
        }
    }

    if (!inOrder.isEmpty()) {
        ShopData data = m_store.data();
        QList<RecordEdit> edits;
        for (const RecordKey& key : inOrder) edits << RecordEdit{key, {}, arrived[key]};
        putRecords(data, edits);
        apply(std::move(data));
    }
    if (refusals > 0) {
        m_store.log(trn(refusals, "A change was refused by the main computer and not saved there",
                        "{n} changes were refused by the main computer and not saved there"));
        m_store.changed();
    }
    return refusals;
}

void MemberSync::receiveAll(const ShopData& all, qint64 seq, const QStringList& taken) {
    findEdits();
    QHash<QString, DateTime> takenUpTo;  // by "list/id"
    for (const QString& name : taken)
        takenUpTo[name.section('/', 0, -2)] = DateTime::fromMicros(name.section('/', -1).toLongLong(), true);

    RecordTexts texts(all);
    QList<RecordEdit> own;
    for (const RecordKey& key : m_open.keys()) {
        Open& open = m_open[key];
        const auto upTo = takenUpTo.constFind(key.collection + "/" + key.id);
        own << RecordEdit{key, {}, settle(key, open, {texts.find(key), {}, upTo == takenUpTo.constEnd() ? std::nullopt : std::optional(*upTo)})};
        if (!open.sent && open.own.json == open.confirmed) m_open.remove(key);
    }
    ShopData data = all;
    keepOwnSettings(m_store.settings(), data.settings);
    putRecords(data, own);
    m_lastSeq = seq;
    apply(std::move(data));
}

void MemberSync::apply(ShopData data) {
    m_store.apply(std::move(data));
    m_seen = m_store.data();
    m_store.changed();
}

QStringList MemberSync::mediaOf(const RecordChange& change) {
    ShopData data;
    putRecords(data, {{change.key, {}, change.json}});
    return mediaIn(data);
}

QStringList MemberSync::missingMedia() const {
    QStringList missing = mediaIn(m_store.data());
    missing.removeIf([&](const QString& name) { return QFile::exists(m_store.mediaFile(name)); });
    return missing;
}

void MemberSync::leave() { m_store.setLinkState([] { return QByteArray(); }); }
