/*
 * Compares the data before a save, the held save and the present data, and merges the held changes
 * into the store. The constructor fills m_since with a common start and what was done after it,
 * and m_changes with what the save had changed. changesFor then adapts edits of records that hold
 * amounts, and bringInto hands the result to MainSync as if it came from another PC.
 */
#include "link/not_saved.h"

#include "l10n/l10n.h"
#include "link/amount_corrections.h"
#include "link/main_sync.h"
#include "link/number_map.h"
#include "link/record_merge.h"
#include "link/shop_records.h"
#include "store/app_store.h"
#include "store/held_save.h"
#include "util/json.h"
#include "util/json_writer.h"
#include "util/worker.h"

/// Whether the record lacks anything of this change. Its amounts follow the documents.
static bool isMissing(const RecordChange& change, const QByteArray& before, const QByteArray& now) {
    if (change.json.isNull()) return false;
    // A record that was new in the save is missing when it is not here. One that was there before
    // and was deleted since counts as missing only if it holds no amounts.
    if (now.isNull()) return before.isNull() || !holdsAmounts(change.key.collection);
    const QByteArray whole = mergeRecord(change.key.collection, before, {change.json}, {now, DateTime::now()});
    return withAmountsOf(change.key.collection, whole, now) != now;
}

NotSaved::NotSaved(const ShopData& before, const ShopData& held, const ShopData& now) : m_since(DateTime::now()) {
    const QList<RecordEdit> done = editsBetween(before, held), since = editsBetween(before, now);
    QHash<RecordKey, QByteArray> known;
    for (const RecordEdit& edit : done + since)
        if (!edit.before.isNull()) known[edit.key] = edit.before;
    QList<RecordChange> entries;
    for (auto record = known.begin(); record != known.end(); ++record)
        entries << RecordChange{.key = record.key(), .json = record.value()};
    m_since.add(entries);
    // Taken between the two additions: entries up to base are the common start, those after it are
    // what was done since. Each held change carries base, so it stands beside the later entries
    // and not on top of them.
    const qint64 base = m_since.lastSeq();

    entries.clear();
    const DateTime present = DateTime::now().toUtc();
    for (const RecordEdit& edit : since) entries << RecordChange{.key = edit.key, .json = edit.now, .at = present};
    m_since.add(entries);

    const DateTime at = held.savedAt.value_or(present).toUtc();
    RecordTexts texts(now);
    for (const RecordEdit& edit : done) {
        const QByteArray last = edit.now.isNull() ? edit.before : QByteArray();
        m_changes << RecordChange{.key = edit.key, .json = edit.now, .before = edit.before, .last = last, .base = base, .at = at};
        // The program itself changes the settings all day.
        const bool isNamed = edit.key.collection != "activity" && edit.key != settingsKey;
        if (!isNamed || !isMissing(m_changes.last(), edit.before, texts.find(edit.key))) continue;
        if (const QString name = nameIn(edit.now); !name.isEmpty() && !m_names.contains(name)) m_names << name;
    }
}

// Both parameters are values and live in the coroutine's frame until the worker is done, so the
// lambda may refer to them.
QCoro::Task<std::shared_ptr<const NotSaved>> NotSaved::read(HeldSave held, ShopData now) {
    co_return co_await onWorker([&] {  // only this thread lets go of records
        const auto [before, saved] = held.read();
        return std::make_shared<const NotSaved>(before, saved, now);
    });
}

/// A part as it was edited, with the stock that it had before. It was counted since all the same.
static QByteArray withCountOf(const QByteArray& item, const QByteArray& held) {
    const auto read = [](const QByteArray& text) { return PriceItem::fromJson(parseJson(std::string_view(text)).as_object()); };
    PriceItem counted = read(item);
    // Adds the difference between the two `counted` values to the stock. With stock 10 and counted
    // 3 here and counted 5 in the held save, recount gets 10 + 5 - 3 = 12.
    counted.recount(counted.stock + read(held).counted - counted.counted);
    JsonWriter out;
    toJson(out, counted);
    return out.take();
}

/// Stock, credit and points moved as the documents say. What else did on a member came from the main computer, which tells it
/// once more.
QList<RecordChange> NotSaved::changesFor(AppStore& store) const {
    QList<RecordChange> changes;
    QList<RecordEdit> holders;
    AmountCorrections moved(store);
    for (const RecordChange& change : m_changes) {
        const QString& list = change.key.collection;
        moved.changed(list, change.before, change.json);
        if (change.before.isNull() || change.json.isNull() || !holdsAmounts(list)) {
            changes << change;
            continue;
        }
        const QByteArray edited = withAmountsOf(list, change.json, change.before);
        holders << RecordEdit{change.key, change.before, list == "items" ? withCountOf(edited, change.json) : edited};
    }
    // Needs the whole loop above: `moved` is complete only when each change has been seen. The
    // edited holders start from their old amounts, and the documents' moves are applied to them
    // here.
    moveHolders(store, holders, moved.amounts());
    for (const RecordChange& change : m_changes)
        if (const auto holder = std::ranges::find(holders, change.key, &RecordEdit::key);
            holder != holders.end() && holder->now != holder->before) {
            changes << change;
            changes.last().json = holder->now;
        }
    return changes;
}

void NotSaved::bringInto(AppStore& store) const {
    store.requireWritable();
    // A copy, so that m_since stays as the constructor made it. The NumberMap below has no folder
    // and writes no file.
    Journal since = m_since;
    NumberMap numbers;
    MainSync(store, since, numbers).accept("not saved", store.pcName(), changesFor(store));
    store.log(tr("What had not been saved was brought back"));
    store.changed();
}
