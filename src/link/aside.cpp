#include "l10n/l10n.h"
#include "link/amount_corrections.h"
#include "link/member_sync.h"
#include "link/numbering.h"
#include "store/forgetting.h"
#include "util/json.h"

namespace json = boost::json;

// What the main computer lost of its records and this PC still has: it is put aside, and comes back when somebody says so.

/// A record as it is now, with what was put aside of it.
static QByteArray withLost(const RecordChange& lost, const QByteArray& now) {
    return ownForm(lost.key, mergeRecord(lost.key.collection, lost.before, {lost.json}, {now, DateTime::now()}));
}

/// What an earlier version of the program dropped here, as it didn't know these fields, was lost nowhere.
static QByteArray withFieldsOf(const QByteArray& main, const QByteArray& record) {
    json::object own = parseJson(std::string_view(record)).as_object();
    const json::value known = parseJson(std::string_view(main));
    for (const auto& field : known.as_object()) own.insert(field);  // where there is none
    return jsonText(own);
}

/// What differs from the copy was lost there. A record that was `changed` there may only be newer: what it was `before` tells.
void MemberSync::putAsideFrom(const ShopData& all, const QStringList& changed, const QList<RecordChange>& before) {
    QHash<RecordKey, QByteArray> old;
    for (const RecordChange& change : before) old[change.key] = ownForm(change.key, change.json);
    const QSet<QString> newer(changed.begin(), changed.end());
    QSet<RecordKey> aside;
    for (const RecordChange& change : m_aside) aside << change.key;
    for (const RecordEdit& edit : editsBetween(all, m_store.data())) {
        const QString& list = edit.key.collection;
        const bool isRecord = edit.key != settingsKey && list != "activity" && !edit.now.isNull();
        const auto open = m_open.constFind(edit.key);
        const bool isEdited = open != m_open.constEnd();
        if (!isRecord || (isEdited && (edit.before.isNull() || open->confirmed.isNull()))) continue;  // it goes there whole
        QByteArray ours = isEdited ? open->confirmed : edit.now;
        if (lacksFields() && !edit.before.isNull()) ours = withFieldsOf(edit.before, ours);
        const auto withItsAmounts = [&](const QByteArray& record) {
            return edit.before.isNull() ? record : ownForm(edit.key, withAmountsOf(list, record, edit.before));
        };
        const bool isNewer = newer.contains(edit.key.name());
        QByteArray whole = edit.before;  // with what was lost
        if (!isNewer)
            whole = withItsAmounts(ours);
        else if (!edit.before.isNull() && old.contains(edit.key))  // without the name of who was anonymised since
            whole = withLost({.key = edit.key, .json = withItsAmounts(ours), .before = withItsAmounts(old[edit.key])}, whole);
        if (!aside.contains(edit.key) && whole != edit.before)
            m_aside << RecordChange{.key = edit.key, .json = whole, .before = edit.before};
    }
}

/// A part, customer or gift card that was put aside has the amount that fits all documents, those aside included. What was
/// done to them since `before` moves it.
void MemberSync::moveAside(const ShopData& before) {
    QHash<RecordKey, RecordChange> aside;
    QList<RecordEdit> holders;
    for (const RecordChange& lost : m_aside) {
        aside[lost.key] = lost;
        if (lost.before.isNull() && holdsAmounts(lost.key.collection)) holders << RecordEdit{lost.key, {}, lost.json};
    }
    if (holders.isEmpty()) return;
    const auto withAside = [&](const RecordKey& key, const QByteArray& record) {
        const auto lost = aside.constFind(key);
        const bool staysSo = lost == aside.constEnd() || (record.isNull() && !lost->before.isNull());
        return staysSo ? record : withLost(*lost, record);
    };
    AmountCorrections moved(m_store);
    for (const RecordEdit& edit : editsBetween(before, m_store.data()))
        moved.changed(edit.key.collection, withAside(edit.key, edit.before), withAside(edit.key, edit.now));
    if (moved.amounts().isEmpty()) return;

    moveHolders(m_store, holders, moved.amounts());
    for (const RecordEdit& holder : holders) std::ranges::find(m_aside, holder.key, &RecordChange::key)->json = holder.now;
}

/// Another PC may have brought some of it back.
void MemberSync::settleAside() {
    if (m_aside.isEmpty()) return;
    RecordTexts texts(m_store.data());
    const auto isSettled = [&](const RecordChange& change) {
        const QByteArray now = texts.find(change.key);
        return now.isNull() ? !change.before.isNull() : withLost(change, now) == now;
    };
    const auto settled = std::ranges::stable_partition(m_aside, std::not_fn(isSettled));
    const QList<RecordChange> gone(settled.begin(), settled.end());
    m_aside.erase(settled.begin(), settled.end());
    m_store.dropMedia(mediaIn(gone));
    for (const RecordChange& change : gone) {  // what was written of whoever was anonymised may have outlived the record
        const Customer* customer = change.key.collection == "customers" ? m_store.customer(change.key.id) : nullptr;
        if (!customer || !customer->anonymised) continue;
        const Customer known = Customer::fromJson(parseJson(std::string_view(change.json)).as_object());
        if (!known.anonymised) m_store.forgetPerson(known.id, namesOf(known));
    }
}

QStringList MemberSync::asideNames() const {
    QStringList names;
    for (const RecordChange& lost : m_aside)
        if (const QString name = nameIn(lost.json); !name.isEmpty()) names << name;
    return names;
}

void MemberSync::takeBack(bool givesNumbers) {
    findEdits();
    const ShopData before = m_store.data();
    RecordTexts texts(before);
    AmountCorrections corrections(m_store);
    QList<RecordEdit> documents, holders;
    for (const RecordChange& lost : m_aside) {
        const QByteArray now = texts.find(lost.key);
        const QByteArray merged = withLost(lost, now);
        corrections.replaced(lost.key.collection, now, merged);
        // What holds an amount comes back with what it had when all of these documents were there.
        const bool holdsAll = now.isNull() && holdsAmounts(lost.key.collection);
        (holdsAll ? holders : documents) << RecordEdit{lost.key, now, merged};
    }
    if (givesNumbers)
        putNumbered(m_store, documents);
    else
        m_store.editRecords([&](ShopData& data) { putRecords(data, documents); });
    m_store.move(corrections.amounts());
    m_store.editRecords([&](ShopData& data) { putRecords(data, holders); });
    settleArrivals(m_store, before);
    m_store.log(tr("What the main computer had lost was brought back"));
    m_store.changed();
    dropAside();
}

void MemberSync::dropAside() {
    m_store.dropMedia(mediaIn(std::exchange(m_aside, {})));
    m_store.saveQuietly();
}

ShopData MemberSync::withAside() {
    findEdits();
    ShopData data = m_store.data();
    RecordTexts texts(m_store.data());
    QList<RecordEdit> lost;
    for (const RecordChange& change : m_aside) lost << RecordEdit{change.key, {}, withLost(change, texts.find(change.key))};
    putRecords(data, lost);
    return data;
}
