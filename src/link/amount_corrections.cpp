/*
 * Turns versions of documents into the amounts they move, and adds up what a merge leaves to
 * correct. Reports of a change go into a running total, a list of steps or both. amounts() takes
 * the total for holders whose start both sides know, and works from the steps for the rest.
 * moveHolders() applies such amounts to records that are outside the store.
 */
#include "link/amount_corrections.h"

#include "store/app_store.h"
#include "util/json.h"

MovedAmounts AmountCorrections::movedBy(const QString& collection, const RecordVersion& document) const {
    const bool isDeleted = document.json.isNull();
    // A deleted document is read from its last text. For a job leftBy() then tells what remains
    // moved; the other collections count as nothing once deleted.
    const QByteArray& text = isDeleted ? document.last : document.json;
    if (text.isNull()) return {};
    const auto record = [&]<class T>(std::type_identity<T>) {
        return T::fromJson(parseJson(std::string_view(text)).as_object());
    };
    if (collection == "jobs") {
        const Job job = record(std::type_identity<Job>());
        return isDeleted ? m_store.leftBy(job) : m_store.movedBy(job);
    }
    if (isDeleted) return {};
    if (collection == "sales") return m_store.movedBy(record(std::type_identity<Sale>()));
    if (collection == "purchases") return m_store.movedBy(record(std::type_identity<Purchase>()));
    if (collection == "usedDevices") return m_store.movedBy(record(std::type_identity<UsedDevice>()));
    return {};
}

void AmountCorrections::merged(const RecordKey& key, const RecordVersion& before, const RecordVersion& theirs,
                               const QByteArray& main, const QByteArray& merged) {
    // A holder that the merge deleted gets no beginning. Without a main text it came from the
    // other PC; with one, but none before, both have it and share no known start.
    if (!merged.isNull() && holdsAmounts(key.collection))
        m_begins[key.id] = main.isNull() ? Begin::theirs : before.json.isNull() ? Begin::main : Begin::known;
    m_steps << Step{key.collection, {main}, theirs, {merged, {}, main}};
    expected(key.collection, before, theirs, main, merged);
}

bool AmountCorrections::hasNewHolders() const { return m_begins.values().contains(Begin::theirs); }

void AmountCorrections::missed(const QString& collection, const QByteArray& before, const QByteArray& now) {
    const RecordVersion main{now, {}, before};
    // Main and merged are the same here, so this counts only for holders that begin with the other
    // PC's amount.
    m_steps << Step{collection, main, {before}, main};
}

void AmountCorrections::kept(const QString& collection, const RecordVersion& before, const RecordVersion& theirs) {
    m_steps << Step{collection, before, theirs, theirs};
}

void AmountCorrections::expected(const QString& collection, const RecordVersion& before, const RecordVersion& theirs,
                                 const QByteArray& main, const QByteArray& merged) {
    if (main == before.json && theirs.json == merged) return;  // nobody else was there
    // Say a document moved -1 before, and 0 in main, theirs and merged: both sides gave 1 back.
    // This line adds 0 - 0 and the next -1 - 0, so one of the two is taken back.
    changed(collection, main, merged);
    m_amounts += movedBy(collection, before) - movedBy(collection, theirs);
}

void AmountCorrections::changed(const QString& collection, const QByteArray& before, const QByteArray& now) {
    m_amounts += movedBy(collection, {now, {}, before}) - movedBy(collection, {before});
}

void AmountCorrections::replaced(const QString& collection, const QByteArray& before, const QByteArray& now) {
    // Unlike in changed(), no last text is passed on, so a job without a text now counts as
    // nothing instead of by leftBy().
    m_amounts += movedBy(collection, {now}) - movedBy(collection, {before});
}

void AmountCorrections::restored(const QString& collection, const QByteArray& document) {
    m_steps << Step{collection, {{}, {}, document}, {document}, {document}};
    m_amounts += movedBy(collection, {document}) - movedBy(collection, {{}, {}, document});
}

MovedAmounts AmountCorrections::amounts() const {
    if (m_begins.isEmpty() && m_others == Begin::known) return m_amounts;
    MovedAmounts all;
    const auto add = [&](const MovedAmounts& amounts, Begin begin) {
        amounts.each([&](MovedAmounts::Kind kind, const QString& id, double amount) {
            if (beginOf(kind, id) == begin) all.add(kind, id, amount);
        });
    };
    add(m_amounts, Begin::known);
    for (const Step& step : m_steps) {
        const MovedAmounts merged = movedBy(step.collection, step.merged);
        // With -2 in main, -3 in theirs and -5 merged, a holder that begins with main's amount
        // still needs -3, and one that begins with theirs needs -2.
        add(merged - movedBy(step.collection, step.main), Begin::main);
        add(merged - movedBy(step.collection, step.theirs), Begin::theirs);
    }
    return all;
}

AmountCorrections::Begin AmountCorrections::beginOf(MovedAmounts::Kind kind, const QString& id) const {
    if (kind != MovedAmounts::Kind::giftCard) return m_begins.value(id, m_others);
    // Amounts name a gift card by its code, but the beginnings are kept by id.
    const GiftCard* card = m_store.giftCardByCode(id);
    return card ? m_begins.value(card->id, m_others) : m_others;
}

void moveHolders(AppStore& store, QList<RecordEdit>& holders, const MovedAmounts& amounts) {
    if (holders.isEmpty()) return;
    const ShopData now = store.data();
    ShopData alone{.settings = now.settings};  // a large shop's lists would be made anew
    putRecords(alone, holders);
    store.editRecords([&](ShopData& data) { data = alone; });
    store.move(amounts);
    RecordTexts texts(store.data());
    // The texts must be read before the old data is put back, as the moved holders exist only in
    // the temporary data.
    for (RecordEdit& holder : holders) holder.now = texts.find(holder.key);
    store.editRecords([&](ShopData& data) { data = now; });
}
