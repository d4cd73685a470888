#include "link/member_sync.h"

#include "l10n/l10n.h"
#include "link/amount_corrections.h"
#include "link/journal.h"
#include "link/message.h"
#include "link/named_records.h"
#include "models/json_read.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace json = boost::json;

namespace {

RecordChange changeIn(const json::object& object, const char* key) {
    const json::value* change = object.if_contains(key);
    return change && change->is_object() ? RecordChange::fromJson(change->get_object()) : RecordChange();
}

/// Whether this is a record that this version of the program can hold.
bool isKnown(const RecordChange& change) {
    return isSynced(change.key) && (change.json.isNull() || !ownForm(change.key, change.json).isNull());
}

}  // namespace

MemberSync::MemberSync(AppStore& store, const QString& pcId) : m_store(store), m_pcId(pcId) {
    start();
    store.setLinkState([this] { return state(); });
    // At once: somebody may edit a record and then delete it, and both have moved amounts.
    store.onChange(m_listener.get(), [this] { findEdits(); });
    if (m_lastEdit > DateTime::now()) store.saveQuietly();  // with a slow clock, only the disk tells one start from the next
}

MemberSync::~MemberSync() {
    m_store.setLinkState([last = state()] { return last; });
}

void MemberSync::start() {
    m_loads = m_store.loads();
    m_seen = m_store.data();
    m_lastSeq = 0;
    m_rows.clear();
    m_fields.clear();
    m_sentUpTo = DateTime();
    m_open.clear();
    m_aside.clear();
    m_formerHere.clear();
    m_knowsShop = false;
    if (m_seen.link.isEmpty()) return;
    const json::value saved = parseJson(std::string_view(m_seen.link));
    const json::object& state = saved.as_object();
    if (models::text(state.if_contains("device")) != m_pcId) return;  // from before this PC joined
    m_sentUpTo = m_lastEdit = models::moment(state.if_contains("lastEdit")).value_or(DateTime());
    // A PC that lost its power may have sent a little more than it saved, and have a clock that begins anew. Otherwise the
    // times must not run ahead: a folder put back from an older copy would give them once more.
    if (m_lastEdit > DateTime::now()) m_lastEdit = m_lastEdit + std::chrono::minutes(1);
    if (const json::value* seq = state.if_contains("seq"); seq && seq->is_int64()) m_lastSeq = seq->get_int64();
    if (const json::value* rows = state.if_contains("journal"); rows && rows->is_array())
        for (const json::value& number : rows->get_array()) m_rows << models::whole(&number);
    if (models::text(state.if_contains("savedBy")) == knownFields())  // else another version of the program dropped some
        m_fields = models::text(state.if_contains("fields"));
    m_isCarriedOver = state.contains("carriedOver");
    m_comesBack = state.contains("comesBack");
    m_knowsShop = m_lastSeq > 0 || m_isCarriedOver;
    if (const json::value* aside = state.if_contains("aside")) m_aside = changesFrom(*aside);
    if (const json::value* former = state.if_contains("formerHere"))
        for (const RecordChange& change : changesFrom(*former)) m_formerHere << change.key;
    for (const json::object* o : models::maps(state.if_contains("open"))) {
        const RecordChange own = changeIn(*o, "own");
        Open& open = *m_open.insert(
            own.key, {.confirmed = own.before, .own = {own.json, own.at, own.last, own.person}, .isGone = o->contains("isGone")});
        if (const json::value* saved = o->if_contains("saved"))
            for (const RecordChange& change : changesFrom(*saved))
                open.saved << RecordVersion{change.json, change.at, change.last, change.person};
        open.saved << open.own;
        if (const json::value* earlier = o->if_contains("earlier"))
            for (const RecordChange& change : changesFrom(*earlier))
                open.earlier << RecordVersion{change.json, change.at, change.last, change.person};
        if (o->contains("sent")) {
            const RecordChange sent = changeIn(*o, "sent"), expected = changeIn(*o, "expected");
            open.sent = Sent{
                {sent.json, sent.at, sent.last, sent.person}, sent.before, {expected.json, sent.at, expected.last, sent.person}};
        }
    }
}

QByteArray MemberSync::state() {
    findEdits();
    JsonWriter out;
    out.beginObject();
    out.key("device").value(m_pcId);
    out.key("seq").value(m_lastSeq);
    write(out.key("journal"), m_rows);
    out.key("fields").value(m_fields);
    out.key("savedBy").value(knownFields());
    out.key("lastEdit").value(m_lastEdit);
    if (m_isCarriedOver) out.key("carriedOver").value(true);
    if (m_comesBack) out.key("comesBack").value(true);
    if (!m_aside.isEmpty()) write(out.key("aside"), m_aside);
    if (!m_formerHere.isEmpty()) {
        QList<RecordChange> records;
        for (const RecordKey& key : std::as_const(m_formerHere)) records << RecordChange{.key = key};
        write(out.key("formerHere"), records);
    }
    out.key("open");
    out.beginArray();
    for (auto i = m_open.constBegin(); i != m_open.constEnd(); ++i) {
        const auto change = [&](const RecordVersion& version, const QByteArray& before = {}) {
            return RecordChange{.key = i.key(),
                                .json = version.json,
                                .before = before,
                                .last = version.last,
                                .at = version.at,
                                .person = version.by};
        };
        QList<RecordChange> saved;
        for (const RecordVersion& version : i->saved)
            if (version.at != i->own.at) saved << change(version);
        out.beginObject();
        toJson(out.key("own"), change(i->own, i->confirmed));
        if (i->sent) {
            toJson(out.key("sent"), change(*i->sent, i->sent->before));
            toJson(out.key("expected"), change(i->sent->expected));
        }
        if (!saved.isEmpty()) write(out.key("saved"), saved);
        if (!i->earlier.isEmpty()) {
            QList<RecordChange> earlier;
            for (const RecordVersion& version : i->earlier) earlier << change(version);
            write(out.key("earlier"), earlier);
        }
        if (i->isGone) out.key("isGone").value(true);
        out.endObject();
    }
    out.endArray();
    out.endObject();
    return out.take();
}

void MemberSync::findEdits() {
    if (m_loads != m_store.loads()) return start();  // another run worked on the data; it noted its edits with it
    const QList<RecordEdit> edits = editsBetween(m_seen, m_store.data());
    const DateTime now = DateTime::now().toUtc();
    for (const RecordEdit& edit : edits) {
        if (edit.key == settingsKey && !m_knowsShop) continue;  // a PC that lost its data sets up what the shop has
        m_lastEdit = std::max(now, m_lastEdit + std::chrono::microseconds(1));
        const auto known = m_open.find(edit.key);
        Open& open = known != m_open.end() ? *known : *m_open.insert(edit.key, {.confirmed = edit.before});
        // A held save may bring the whole shop to a PC that comes back with its edits alone. These amounts follow the documents
        // then, as nobody knows which of those they had begun with.
        if (m_comesBack && edit.before.isNull() && !open.own.json.isNull() && holdsAmounts(edit.key.collection)) open = {};
        if (edit.key == settingsKey && known != m_open.end() && open.own.by != m_store.actor() && m_store.lockEnabled())
            open.earlier << open.own;
        open.own = {edit.now, m_lastEdit, edit.now.isNull() ? edit.before : QByteArray(), m_store.actor()};
        open.refused = false;
    }
    if (edits.isEmpty()) return;
    moveAside(m_seen);
    m_seen = m_store.data();
}

void MemberSync::followMain(bool keepsFormer) {
    m_mainKeepsFormer = keepsFormer;
    if (!keepsFormer || m_formerHere.isEmpty()) return;
    findEdits();
    RecordTexts texts(m_store.data());
    for (const RecordKey& key : std::exchange(m_formerHere, {})) {
        const QByteArray now = texts.find(key);
        if (now.isNull()) continue;
        if (const auto open = m_open.find(key); open != m_open.end()) {
            open->own.json = now;
            continue;
        }
        json::object known = parseJson(std::string_view(now)).as_object();
        if (!known.erase("former")) continue;
        m_lastEdit = std::max(DateTime::now().toUtc(), m_lastEdit + std::chrono::microseconds(1));
        m_open.insert(key, {.confirmed = jsonText(known), .own = {now, m_lastEdit, {}, m_store.actor()}});
    }
}

int MemberSync::waiting() {
    findEdits();
    return int(m_open.size());
}

QList<RecordChange> MemberSync::toPush() {
    findEdits();
    QList<RecordChange> changes;
    for (auto i = m_open.constBegin(); i != m_open.constEnd() && !m_underway; ++i)
        for (const RecordVersion& version : i->refused ? QList<RecordVersion>() : i->earlier + QList{i->own})
            changes << RecordChange{.key = i.key(),
                                    .json = version.json,
                                    .before = i->confirmed,
                                    .last = version.last,
                                    .base = m_lastSeq,
                                    .at = version.at,
                                    .person = version.by,
                                    .pcId = m_pcId};
    std::ranges::sort(changes, {}, &RecordChange::at);
    return changes;
}

QList<RecordChange> MemberSync::push() {
    const QList<RecordChange> changes = toPush();
    for (const RecordChange& change : changes)
        m_open[change.key].sent = Sent{m_open[change.key].own, change.before, m_open[change.key].own};
    if (!changes.isEmpty()) m_sentUpTo = changes.last().at;
    m_underway |= !changes.isEmpty();
    return changes;
}

/// What the main computer sent, on its way into the store.
class MemberSync::Arrivals {
public:
    explicit Arrivals(MemberSync& sync) : m_sync(sync), m_corrections(sync.m_store) {}

    /// A record's new version, in the middle of a session.
    void take(const RecordKey& key, const Answer& answer) {
        const auto open = m_sync.m_open.find(key);
        if (open == m_sync.m_open.end()) return put(key, answer.json);
        if (answer.has(open->own)) return finish(open, answer);
        open->earlier.removeIf([&](const RecordVersion& version) { return answer.has(version); });
        RecordVersion before{open->confirmed};
        if (open->sent && !answer.has(*open->sent)) {
            RecordVersion& expected = open->sent->expected;
            // An edit brings back what was deleted there, even if somebody there had made the same one before.
            const bool comesBack = answer.json.isNull() && !expected.json.isNull() && open->sent->json != open->sent->before;
            const QByteArray merged = comesBack ? expected.json : merge(key, before.json, expected, answer);
            moveOwn(open, expected, {merged, answer.at, {}, answer.by});
            expected = {merged, expected.at, merged.isNull() ? expected.last : QByteArray(), expected.by};
        } else {
            if (open->sent) before = open->sent->expected;
            moveOwn(open, before, answer);
            open->sent.reset();
        }
        confirm(open, before, answer.json);
    }

    /// The same when a session begins. Then it is certain what the main computer has of ours, and what it never got.
    void resume(const RecordKey& key, const Answer& answer) {
        const auto open = m_sync.m_open.find(key);
        if (open == m_sync.m_open.end()) return put(key, answer.json);
        if (answer.has(open->own)) return finish(open, answer);
        open->earlier.removeIf([&](const RecordVersion& version) { return answer.has(version); });
        RecordVersion before{open->confirmed};
        const auto known =
            std::find_if(open->saved.crbegin(), open->saved.crend(), [&](const auto& saved) { return answer.has(saved); });
        if (known != open->saved.crend())
            before = *known;
        else if (open->sent && answer.has(*open->sent))
            before = open->sent->expected;
        else if (open->sent)
            m_corrections.expected(key.collection, {open->sent->before}, *open->sent, open->confirmed, open->sent->expected.json);
        moveOwn(open, before, answer);
        open->sent.reset();
        open->saved.clear();
        confirm(open, before, answer.json);
    }

    void put(const RecordKey& key, const QByteArray& json) {
        if (!m_arrived.contains(key)) m_inOrder << key;
        m_arrived[key] = json;
    }

    void keepOrder() { m_moved.clear(); }
    bool isEmpty() const { return m_inOrder.isEmpty() && m_corrections.amounts().isEmpty(); }

    /// Into the store; `all` takes the place of its records first.
    void apply(std::optional<ShopData> all = {}) {
        if (!m_sync.m_mainKeepsFormer) keepFormer(all);
        QList<RecordEdit> edits;
        for (const RecordKey& key : m_inOrder) {
            if (m_moved.contains(key)) edits << RecordEdit{key, {}, {}};
            edits << RecordEdit{key, {}, m_arrived[key]};
        }
        AppStore& store = m_sync.m_store;
        const ShopData before = store.data();
        const bool replacesAll = all.has_value();
        if (all) store.apply(std::move(*all));
        store.editRecords([&](ShopData& data) { putRecords(data, edits); });
        m_sync.m_seen = store.data();
        // Edits of this PC, which the others are to hear of.
        if (!replacesAll) keepNamed(before);
        store.move(m_corrections.amounts());
        followDocuments(before, replacesAll);
        m_sync.moveAside(before);
        m_sync.settleAside();
        settleArrivals(store, before);
        tellOfVisits(store, m_visits);
        store.arrived();
        store.keepMedia(mediaIn(m_sync.m_aside));
    }

private:
    using OpenRecord = QHash<RecordKey, Open>::iterator;

    /// What papers said stays here though the main computer's program dropped it.
    void keepFormer(const std::optional<ShopData>& all) {
        const ShopData& ours = m_sync.m_store.data();
        if (all)
            for (const RecordEdit& edit : editsBetween(*all, ours))
                if (hasFormer(edit.now) && !edit.before.isNull() && !m_arrived.contains(edit.key)) put(edit.key, edit.before);
        RecordTexts known(ours);
        for (auto record = m_arrived.begin(); record != m_arrived.end(); ++record) {
            if (record->isNull() || hasFormer(*record)) continue;
            const QByteArray old = known.find(record.key());
            if (!hasFormer(old)) continue;
            *record = withFormer(record.key(), old, *record);
            if (hasFormer(*record)) m_sync.m_formerHere << record.key();
        }
    }

    /// The main computer moves no part, customer or gift card that it lacks. Until it has that, the amount follows the documents
    /// here; those that this PC has yet to hear of by then are added there.
    void followDocuments(const ShopData& before, bool isFullCopy) {
        RecordTexts known(before);
        QList<RecordEdit> holders;
        for (auto open = m_sync.m_open.constBegin(); open != m_sync.m_open.constEnd(); ++open) {
            const RecordKey& key = open.key();
            if (!holdsAmounts(key.collection) || open->own.json.isNull() || !(open->isGone || open->confirmed.isNull())) continue;
            if (const QByteArray old = known.find(key); !old.isNull())
                holders << RecordEdit{key, {}, withAmountsOf(key.collection, open->own.json, old)};
        }
        if (holders.isEmpty()) return;
        AppStore& store = m_sync.m_store;
        AmountCorrections moved(store);
        for (const RecordEdit& edit : editsBetween(before, store.data()))
            isFullCopy ? moved.replaced(edit.key.collection, edit.before, edit.now)
                       : moved.changed(edit.key.collection, edit.before, edit.now);
        moveHolders(store, holders, moved.amounts());
        RecordTexts texts(store.data());
        holders.removeIf([&](const RecordEdit& holder) {  // nearly always: what is new here is known to nobody else
            return holder.now == m_sync.m_open[holder.key].own.json && holder.now == texts.find(holder.key);
        });
        for (const RecordEdit& holder : holders) {
            Open& open = m_sync.m_open[holder.key];
            const QByteArray own = std::exchange(open.own.json, holder.now);
            const auto follow = [&](QByteArray& version) {  // so that this is no edit of ours
                if (!version.isNull())
                    version = ownForm(holder.key, mergeRecord(holder.key.collection, own, open.own, {version}));
            };
            follow(open.confirmed);
            if (open.sent) follow(open.sent->expected.json);
        }
        store.editRecords([&](ShopData& data) { putRecords(data, holders); });
        putRecords(m_sync.m_seen, holders);
    }

    /// What somebody deleted while another PC used it stays: a main computer of an earlier version doesn't see to that.
    void keepNamed(const ShopData& before) {
        QHash<RecordKey, Open>& open = m_sync.m_open;
        const std::optional<DateTime> erasedAt = m_sync.m_store.settings().erasedAt;
        QList<RecordEdit> users;
        for (const RecordKey& key : m_inOrder) users << RecordEdit{key, {}, m_arrived[key]};
        for (auto edit = open.constBegin(); edit != open.constEnd(); ++edit)
            if (!erasedAt || edit->own.at > *erasedAt) users << RecordEdit{edit.key(), {}, edit->own.json};
        RecordTexts known(before);
        const auto lastOf = [&](const RecordKey& key) {
            const QByteArray last = known.find(key);
            return last.isNull() ? open.value(key).own.last : last;
        };
        for (const RecordEdit& record : putBack(m_sync.m_store, lackingFor(users, m_sync.m_store.data()), lastOf))
            m_corrections.replaced(record.key.collection, {}, record.now);
    }

    /// The main computer has all of our edits. Nothing else ends them, not even that they changed nothing after all: they may
    /// have been saved halfway, and a PC that goes on from there must learn that the main computer knows more.
    void finish(OpenRecord open, const Answer& answer) {
        if (open->own.json != answer.json) put(open.key(), answer.json);
        open->own.json = answer.json;
        moveNew(open, answer.json);
        m_sync.m_open.erase(open);
    }

    /// A record that was new here takes its place in the main computer's order.
    void moveNew(OpenRecord open, const QByteArray& main) {
        if (!open->confirmed.isNull() || main.isNull()) return;
        put(open.key(), open->own.json);
        m_moved << open.key();
    }

    /// Puts what was edited since `before` onto the main computer's version.
    void moveOwn(OpenRecord open, const RecordVersion& before, const RecordVersion& main) {
        const QByteArray merged = merge(open.key(), before.json, open->own, main);
        if (isContestedVisit(open.key(), before.json, open->own.json, main.json)) m_visits << open.key().id;
        if (main.json.isNull() && !merged.isNull())
            m_corrections.kept(open.key().collection, before, open->own);
        else
            m_corrections.merged(open.key(), before, open->own, main.json, merged);
        for (RecordVersion& version : open->earlier) version.json = merge(open.key(), before.json, version, main);
        if (open->own.json != merged) put(open.key(), merged);
        open->own.json = merged;
        if (!merged.isNull()) open->own.last.clear();
    }

    /// A deleted record that was edited here comes back with the next push. Until then it keeps what that was made on, and the
    /// main computer sees to the amounts.
    void confirm(OpenRecord open, const RecordVersion& before, const QByteArray& main) {
        moveNew(open, main);
        open->isGone = main.isNull() && !open->own.json.isNull();
        const bool madeAnew = !before.last.isNull();  // after this PC had deleted it
        if (!open->isGone)
            open->confirmed = main;
        else if (!before.json.isNull() || madeAnew)  // else the deletion was known already
            open->confirmed = before.json;
    }

    static QByteArray merge(const RecordKey& key, const QByteArray& before, const RecordVersion& ours,
                            const RecordVersion& main) {
        QByteArray merged = mergeRecord(key.collection, before, ours, main);
        if (before.isNull() && !main.json.isNull()) merged = withAmountsOf(key.collection, merged, main.json);
        return merged.isNull() ? merged : ownForm(key, merged);
    }

    MemberSync& m_sync;
    AmountCorrections m_corrections;
    QHash<RecordKey, QByteArray> m_arrived;
    QList<RecordKey> m_inOrder;
    QSet<RecordKey> m_moved;
    QStringList m_visits;  ///< that one side cancelled and the other moved
};

/// The main computer has all edits of this PC up to `takenUpTo`: each push brings all that there are. Those that were never
/// sent get later times: a clock may have been set back, or a copy of this PC be at work.
void MemberSync::welcomed(DateTime takenUpTo) {
    m_lastEdit = std::max(m_lastEdit, takenUpTo);
    renewTimes(m_sentUpTo, takenUpTo);
}

/// Of the edits made after the one moment and up to the other.
void MemberSync::renewTimes(DateTime after, DateTime upTo) {
    QList<DateTime*> renewed;
    const auto look = [&](RecordVersion& version) {
        if (version.at > after && version.at <= upTo) renewed << &version.at;
    };
    for (Open& open : m_open) {
        for (RecordVersion& version : open.earlier) look(version);
        look(open.own);
    }
    std::ranges::sort(renewed, {}, [](const DateTime* at) { return *at; });
    for (DateTime* at : renewed) *at = m_lastEdit = m_lastEdit + std::chrono::microseconds(1);
}

/// What was sent but never taken stands on another version now, so it is another edit. An older copy of the main computer's
/// folder may know the first one.
void MemberSync::resumed() {
    m_underway = false;
    renewTimes({}, m_sentUpTo);
}

bool MemberSync::wouldLoseEdits(const QList<RecordChange>& changes) {
    findEdits();
    QHash<RecordKey, DateTime> taken;
    DateTime takenUpTo;
    for (const RecordChange& change : changes)
        if (change.pcId == m_pcId) {
            taken[change.key] = std::max(taken.value(change.key), change.at);
            takenUpTo = std::max(takenUpTo, change.at);
        }
    return std::ranges::any_of(m_open.keys(), [&](const RecordKey& key) {
        const Open& open = m_open[key];
        return !open.refused && open.own.at <= std::min(takenUpTo, m_sentUpTo) && open.own.at > taken.value(key);
    });
}

void MemberSync::resume(const QList<RecordChange>& changes, qint64 seq) {
    findEdits();
    DateTime takenUpTo;
    for (const RecordChange& change : changes)
        if (change.pcId == m_pcId) takenUpTo = std::max(takenUpTo, change.at);
    welcomed(takenUpTo);
    QHash<RecordKey, Answer> answers;
    QList<RecordKey> inOrder;
    for (const RecordChange& change : changes) {
        if (!isKnown(change)) continue;
        if (!answers.contains(change.key)) inOrder << change.key;
        Answer& answer = answers[change.key];
        answer.json = ownForm(change.key, change.json);
        answer.at = change.at;
        answer.by = change.person;
        answer.takenUpTo = takenUpTo;
    }
    for (auto open = m_open.constBegin(); open != m_open.constEnd(); ++open)
        if (!answers.contains(open.key())) {
            inOrder << open.key();
            answers[open.key()] = {{open->isGone ? QByteArray() : open->confirmed}, takenUpTo};
        }
    Arrivals arrivals(*this);
    for (const RecordKey& key : inOrder) arrivals.resume(key, answers[key]);
    resumed();
    m_lastSeq = std::max(m_lastSeq, seq);
    if (!arrivals.isEmpty()) arrivals.apply();
}

void MemberSync::resumeWith(ShopData all, qint64 seq, const QStringList& taken, const std::optional<QStringList>& changed,
                            const QList<RecordChange>& before) {
    findEdits();
    // The main computer of a member may have lost everything.
    const bool isOurShop =
        std::exchange(m_comesBack, false) || (m_lastSeq > 0 && !m_isCarriedOver) || sharesRecords(all, m_store.data());
    if (std::exchange(m_isCarriedOver, false) && !isOurShop) {
        m_open.clear();
        m_aside.clear();
    }
    if (isOurShop && changed) putAsideFrom(all, *changed, before);
    DateTime takenUpTo;
    for (const QString& name : taken)
        takenUpTo = std::max(takenUpTo, DateTime::fromMicros(name.section('/', -1).toLongLong(), true));
    welcomed(takenUpTo);

    Arrivals arrivals(*this);
    RecordTexts texts(all);
    for (const RecordKey& key : m_open.keys()) {
        arrivals.put(key, m_open[key].own.json);
        arrivals.resume(key, {{texts.find(key)}, takenUpTo});
    }
    resumed();
    m_lastSeq = seq;
    m_fields = knownFields();
    m_knowsShop = true;
    arrivals.keepOrder();
    all.settings.takeFields(FieldRule::OwnPc, m_store.settings());
    arrivals.apply(std::move(all));
}

int MemberSync::receive(const QList<RecordChange>& changes, const QStringList& acknowledged, const QStringList& refused) {
    findEdits();
    Arrivals arrivals(*this);
    for (const RecordChange& change : changes) {
        if (change.seq > m_lastSeq) Journal::addTo(m_rows, m_lastSeq = change.seq);
        if (!isKnown(change)) continue;
        const auto takenUpTo = change.pcId == m_pcId ? std::optional(change.at) : std::nullopt;
        arrivals.take(change.key, {{ownForm(change.key, change.json), change.at, {}, change.person}, takenUpTo});
    }

    int refusals = 0;
    if (!acknowledged.isEmpty()) {
        m_underway = false;
        for (const RecordKey& key : m_open.keys()) {
            Open& open = m_open[key];
            if (!open.sent) continue;
            const RecordVersion sent = *open.sent;
            if (refused.contains(RecordChange{.key = key, .at = sent.at}.name())) {
                ++refusals;
                open.refused = open.own.at == sent.at;
                open.sent.reset();
            } else {  // it needed no entry
                arrivals.take(key, {{open.confirmed, sent.at}, sent.at});
            }
        }
    }
    if (!arrivals.isEmpty()) arrivals.apply();

    if (refusals > 0) {
        m_store.log(trn(refusals, "A change was refused by the main computer and not saved there",
                        "{n} changes were refused by the main computer and not saved there"));
        m_store.arrived();
    }
    return refusals;
}

QStringList MemberSync::newMediaOf(const RecordChange& change) const {
    QStringList names = mediaIn(QList{change});
    if (const auto open = m_open.constFind(change.key); open == m_open.constEnd() || open->isGone) return names;
    const QStringList known = mediaIn(QList{RecordChange{.key = change.key, .json = change.before}});
    names.removeIf([&](const QString& name) { return known.contains(name); });
    return names;
}

void MemberSync::leave() {
    m_listener.reset();
    m_store.setLinkState([] { return QByteArray(); });
}
