#include "l10n/l10n.h"
#include "link/main_sync.h"
#include "link/moved_amounts.h"
#include "link/record_merge.h"
#include "models/json_read.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace json = boost::json;

// The way in for what members changed.

namespace {

/// A document's number, and the date that says in which year's series it belongs.
struct NumberPlace {
    const char *collection, *list;  ///< list: of parts that have numbers of their own
    const char *number, *date;
    NumberKind kind;
};
constexpr NumberPlace kNumbers[] = {{"jobs", nullptr, "number", "createdAt", NumberKind::job},
                                    {"jobs", nullptr, "invoiceNumber", "invoiceDate", NumberKind::invoice},
                                    {"jobs", "creditedInvoices", "number", "date", NumberKind::invoice},
                                    {"jobs", "creditNotes", "number", "date", NumberKind::creditNote},
                                    {"sales", nullptr, "number", "at", NumberKind::receipt},
                                    {"sales", "creditNotes", "number", "date", NumberKind::creditNote},
                                    {"invoices", nullptr, "number", "date", NumberKind::invoice},
                                    {"orders", nullptr, "number", "createdAt", NumberKind::order}};

/// Calls visit(object, place) for every part of a record that has a number.
template <class Visit>
void eachNumbered(const QString& collection, const json::object& record, Visit visit) {
    for (const NumberPlace& place : kNumbers) {
        if (collection != QLatin1String(place.collection)) continue;
        if (!place.list)
            visit(record, place);
        else
            for (const json::object* part : models::maps(record.if_contains(place.list))) visit(*part, place);
    }
}

/// Reading a record is patient: what is missing takes a default. A document without a number or date
/// of its own would so become another one on every PC.
bool isWhole(const QString& collection, const json::object& record) {
    bool whole = true;
    eachNumbered(collection, record, [&](const json::object& part, const NumberPlace& place) {
        const json::value *number = part.if_contains(place.number), *date = part.if_contains(place.date);
        const bool maybeNone = place.number == std::string_view("invoiceNumber");
        whole &= (number && number->is_string()) || (maybeNone && models::isMissing(number));
        whole &= models::dt(date) || (maybeNone && models::isMissing(date));
    });
    return whole;
}

json::object objectFrom(const QByteArray& text) { return parseJson(std::string_view(text)).as_object(); }

void replaceTexts(json::value& value, const std::function<QString(const QString&)>& replaced) {
    if (value.is_array())
        for (json::value& element : value.get_array()) replaceTexts(element, replaced);
    if (value.is_object())
        for (auto& entry : value.get_object())
            if (entry.key() != "formerNumber") replaceTexts(entry.value(), replaced);
    if (value.is_string()) value = replaced(models::s(&value)).toStdString();
}

}  // namespace

/// The real numbers for one member's temporary ones.
class MainSync::Numbering {
public:
    Numbering(AppStore& store, const NumberMap& known, const QString& device)
        : m_store(store), m_known(known), m_device(device) {}

    /// Gives each document that has none yet its number, the oldest first.
    void giveOut(const QList<RecordEdit>& records) {
        struct Place {
            DateTime date;
            NumberKind kind;
            QString temporary;
        };
        QList<Place> places;
        for (const RecordEdit& record : records) {
            if (!mentionsOne(record.now)) continue;
            eachNumbered(record.key.collection, objectFrom(record.now), [&](const json::object& part, const NumberPlace& place) {
                const QString number = models::s(part.if_contains(place.number));
                if (isTemporary(number))
                    places << Place{models::dt(part.if_contains(place.date)).value_or(DateTime::now()), place.kind, number};
            });
        }
        std::ranges::stable_sort(places, {}, &Place::date);
        for (const Place& place : places)
            if (real(place.temporary).isEmpty()) given[place.temporary] = m_store.issueNumber(place.kind, place.date);
    }

    /// The record with real numbers, wherever it mentions them.
    QByteArray apply(const RecordKey& key, const QByteArray& text) {
        if (!mentionsOne(text)) return text;
        json::value record = objectFrom(text);
        const QString number = models::s(record.get_object().if_contains("number"));
        replaceTexts(record, [&](const QString& value) {
            return withRealNumbers(value, m_device, [&](const QString& temporary) {
                const QString found = real(temporary);
                if (!found.isEmpty()) mentioned[temporary] = found;
                return found;
            });
        });
        const bool keepsFormer = key.collection == "jobs" || key.collection == "sales";
        if (keepsFormer && isTemporary(number) && models::s(record.get_object().if_contains("formerNumber")).isEmpty())
            record.get_object()["formerNumber"] = number.toStdString();
        return jsonText(record);
    }

    QMap<QString, QString> given, mentioned;

private:
    static bool mentionsOne(const QByteArray& text) { return text.contains("T-"); }
    bool isTemporary(const QString& number) const {
        return withRealNumbers(number, m_device, [](const QString&) { return QString("real"); }) == "real";
    }
    QString real(const QString& temporary) const {
        const QString known = m_known.find(m_device, temporary);
        return known.isEmpty() ? given.value(temporary) : known;
    }

    AppStore& m_store;
    const NumberMap& m_known;
    const QString m_device;
};

namespace {

/// What a member may change in the settings while people sign in. What the program notes of a person by itself always counts.
QByteArray allowedSettings(const AppSettings& now, const QByteArray& merged, const QString& person) {
    AppSettings settings = AppSettings::fromJson(objectFrom(merged));
    const StaffProfile* profile = now.staff.find(person);
    if (!profile || !profile->owner) {
        const StaffProfile seen = settings.staff.value(person);
        if (!profile || !profile->permissions.contains(Permission::prices)) settings = now;
        settings.staff = now.staff;
        settings.staffLock = now.staffLock;
        settings.recoveryHash = now.recoveryHash;
        settings.recoverySalt = now.recoverySalt;
        if (profile) {
            settings.staff[person].todayView = seen.todayView;
            settings.staff[person].seenVersion = seen.seenVersion;
        }
    }
    JsonWriter out;
    toJson(out, settings);
    return out.take();
}

/// The new numbers of receipts and invoices that can be sent to their customer.
QStringList sendable(const ShopData& data, const QList<RecordEdit>& records, const QStringList& given) {
    QStringList numbers;
    const auto add = [&](const QString& number, const QString& customerId) {
        const Customer* customer = data.customers.find(customerId);
        const bool canBeReached = customer && !(customer->email.trimmed().isEmpty() && customer->phone.trimmed().isEmpty());
        if (canBeReached && given.contains(number) && !numbers.contains(number)) numbers << number;
    };
    for (const RecordEdit& record : records) {
        if (const Job* job = record.key.collection == "jobs" ? data.jobs.find(record.key.id) : nullptr)
            add(job->invoiceNumber, job->customerId);
        if (const Sale* sale = record.key.collection == "sales" ? data.sales.find(record.key.id) : nullptr)
            add(sale->number, sale->customerId);
    }
    return numbers;
}

/// Of each record the newest change alone: it has what the others had.
QList<RecordChange> newestOf(const QList<RecordChange>& changes) {
    QHash<RecordKey, RecordChange> newest;
    for (const RecordChange& change : changes)
        if (const auto known = newest.constFind(change.key); known == newest.constEnd() || known->at <= change.at)
            newest[change.key] = change;
    QList<RecordChange> inOrder = newest.values();
    std::ranges::sort(inOrder, {}, &RecordChange::at);
    return inOrder;
}

}  // namespace

/// Merges a change with what this PC has; none when nobody can read it.
std::optional<RecordEdit> MainSync::merge(const RecordChange& change, RecordTexts& texts, MovedAmounts& amounts) const {
    const QString& list = change.key.collection;
    const QByteArray theirs = ownForm(change.key, change.json);
    if (!change.json.isNull() && (theirs.isNull() || !isWhole(list, objectFrom(change.json)))) return {};

    const QByteArray before =
        change.before.isNull() && change.base > 0 ? m_journal.versionAt(change.key, change.base) : change.before;
    QByteArray current = texts.find(change.key);
    if (current.isNull() && !theirs.isNull() && theirs != before) {
        // Deleted here, but edited there: it comes back with all that others had added.
        current = m_journal.lastVersion(change.key);
        if (!current.isNull()) amounts.restored(list, current);
    }
    // A clock that once ran ahead must not win for ever.
    const DateTime present = DateTime::now();
    const RecordChange* latest = m_journal.latest(change.key);
    QByteArray merged = mergeRecord(list, before, {theirs, std::min(change.at, present)},
                                    {current, latest ? std::min(latest->at, present) : DateTime()});
    if (change.key == settingsKey && m_store.lockEnabled()) merged = allowedSettings(m_store.settings(), merged, change.person);
    amounts.merged(list, before, theirs, current, merged);
    return RecordEdit{change.key, current, merged};
}

Acceptance MainSync::accept(const QString& device, const QString& deviceName, const QList<RecordChange>& changes) {
    Acceptance result;
    for (const RecordChange& change : changes) result.acknowledged << change.name();

    QList<RecordEdit> merged;
    QList<Taken> taken;
    MovedAmounts amounts(m_store);
    RecordTexts texts(m_store.data());
    for (const RecordChange& change : newestOf(changes)) {
        if (!isSynced(change.key) || wasTaken(device, change)) continue;
        if (const auto record = merge(change, texts, amounts)) {
            merged << *record;
            taken << Taken{change.key, device, change.person, change.at};
        } else {
            result.refused << change.name();
        }
    }

    Numbering numbering(m_store, m_numbers, device);
    try {
        numbering.giveOut(merged);
    } catch (...) {  // what was given out stays with its document, which comes again
        m_numbers.add(device, numbering.given);
        throw;
    }
    m_numbers.add(device, numbering.given);
    for (const RecordChange& change : changes) numbering.apply(change.key, change.json);
    result.numbered = numbering.mentioned;
    if (merged.isEmpty() && result.refused.isEmpty()) return result;

    for (RecordEdit& record : merged) {
        record.now = numbering.apply(record.key, record.now);
        if (!record.now.isNull()) record.key = keyOf(record.key.collection, record.now);
    }
    m_store.editRecords([&](ShopData& data) {
        const AppSettings own = data.settings;
        putRecords(data, merged);
        amounts.correct(data);
        for (auto counter : numberCounters) data.settings.*counter = own.*counter;
    });
    m_taken << taken;
    result.toSend = sendable(m_store.data(), merged, numbering.given.values());
    for (auto number = numbering.given.begin(); number != numbering.given.end(); ++number)
        m_store.log(tr("{temp} numbered {number}", {{"temp", number.key()}, {"number", number.value()}}));
    if (!result.refused.isEmpty())
        m_store.log(trn(result.refused.size(), "A change from {name} could not be read and was skipped",
                        "{n} changes from {name} could not be read and were skipped", {{"name", deviceName}}));
    m_store.changed();
    return result;
}
