#include "link/shop_records.h"

#include "l10n/l10n.h"
#include "link/crypto.h"
#include "models/format.h"
#include "models/json_read.h"
#include "store/app_store.h"
#include "store/customer_lines.h"
#include "store/forgetting.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace json = boost::json;

namespace {

template <class T>
constexpr bool hasId = requires(const T& t) { t.id; };

AppSettings sharedSettings(AppSettings settings) {
    settings.takeFields(FieldRule::OwnPc, {});
    return settings;
}

template <class T>
QByteArray textOf(const T& record, bool secrets = true) {
    JsonWriter out;
    toJson(out, record, secrets);
    return out.take();
}

/// Lines of the log have no id. What they say may change: a customer's name goes when the customer is anonymised.
template <class T>
QString idOf(const T& record) {
    if constexpr (hasId<T>)
        return record.id;
    else
        return record.at.toIso() + " " + record.user;
}

template <class T>
std::optional<T> recordFrom(const QByteArray& text) {
    if (text.isNull()) return {};
    const json::value value = parseJson(std::string_view(text));
    if (!value.is_object()) throw JsonError("not a record");
    return T::fromJson(value.get_object());
}

/// Calls visit(list) for the one list of this name; false when there is none.
template <class Data, class Visit>
bool withList(Data& data, const QString& name, Visit visit) {
    bool found = false;
    ShopData::eachList(data, [&](const char* key, auto& list) {
        if (name != QLatin1String(key)) return;
        found = true;
        visit(list);
    });
    return found;
}

template <class T>
QList<RecordEdit> editsOf(const QString& collection, const Records<T>& before, const Records<T>& now) {
    QList<const T*> gone, fresh;
    before.compare(
        now, [&](const T& record) { gone << &record; }, [&](const T& record) { fresh << &record; });
    QHash<QString, const T*> old;
    for (const T* record : gone) old.insert(idOf(*record), record);

    QList<RecordEdit> edits;
    for (const T* record : fresh) {
        const QString id = idOf(*record);
        const T* previous = old.take(id);
        if (previous && *previous == *record) continue;
        edits << RecordEdit{{collection, id}, previous ? textOf(*previous) : QByteArray(), textOf(*record)};
    }
    for (const T* record : gone)
        if (const QString id = idOf(*record); old.remove(id)) edits << RecordEdit{{collection, id}, textOf(*record), {}};
    return edits;
}

template <class T>
void putInto(Records<T>& list, const QList<const RecordEdit*>& edits) {
    QSet<QString> gone;
    for (const RecordEdit* edit : edits)
        if (edit->now.isNull()) gone << edit->key.id;
    if (!gone.isEmpty()) list.removeIf([&](const T& record) { return gone.contains(idOf(record)); });

    for (const RecordEdit* edit : edits) {
        std::optional<T> record = recordFrom<T>(edit->now);
        if (!record) continue;
        if constexpr (hasId<T>) {
            list.put(std::move(*record));
        } else {  // a line of the log takes its place in time
            const auto isIt = [&](const T& line) { return line.at == record->at && line.user == record->user; };
            int at = list.size() - 1;  // clocks differ: it may stand anywhere
            while (at >= 0 && !isIt(list.at(at))) --at;
            if (at >= 0) {
                list.editAt(at) = std::move(*record);
                continue;
            }
            at = list.size();
            while (at > 0 && list.at(at - 1).at > record->at) --at;
            list.insert(at, std::move(*record));
        }
    }
}

template <class T>
QByteArray keepingFormer(const QByteArray& before, const QByteArray& now) {
    if constexpr (requires(T record) { record.keepFormer(record); }) {
        const T old = *recordFrom<T>(before);
        T record = *recordFrom<T>(now);
        if constexpr (requires { record.anonymised; })
            if (record.anonymised) return now;
        if (record.former.isEmpty()) record.former = old.former;
        record.keepFormer(old);
        return textOf(record);
    } else {
        return now;
    }
}

}  // namespace

bool isSynced(const RecordKey& key) {
    static const ShopData none;
    return key == settingsKey || withList(none, key.collection, [](const auto&) {});
}

QString nameIn(const QByteArray& record) {
    const json::value fields = parseJson(std::string_view(record));
    for (const char* field : {"number", "name", "model", "supplier", "title", "text"})
        if (const QString name = models::text(fields.as_object().if_contains(field)); !name.isEmpty()) return name;
    return {};
}

RecordKey keyOf(const QString& collection, const QByteArray& json) {
    if (collection == settingsKey.collection) return settingsKey;
    RecordKey key{collection, {}};
    static const ShopData none;
    withList(none, collection, [&]<class T>(const Records<T>&) { key.id = idOf(*recordFrom<T>(json)); });
    return key;
}

QByteArray ownForm(const RecordKey& key, const QByteArray& text, bool secrets) {
    QByteArray own;
    const auto read = [&]<class T>(const Records<T>&) {
        if (const std::optional<T> record = recordFrom<T>(text); record && idOf(*record) == key.id)
            own = textOf(*record, secrets);
    };
    try {
        static const ShopData none;
        if (key == settingsKey) {
            if (const auto settings = recordFrom<AppSettings>(text)) own = textOf(sharedSettings(*settings), secrets);
        } else {
            withList(none, key.collection, read);
        }
    } catch (const std::exception&) {  // what nobody can read is no record
    }
    return own;
}

QByteArray withFormer(const RecordKey& key, const QByteArray& before, const QByteArray& now) {
    if (before.isNull() || now.isNull()) return now;
    if (key == settingsKey) return keepingFormer<AppSettings>(before, now);
    QByteArray text;
    static const ShopData none;
    withList(none, key.collection, [&]<class T>(const Records<T>&) { text = keepingFormer<T>(before, now); });
    return text;
}

QByteArray RecordTexts::find(const RecordKey& key) {
    if (key == settingsKey) return textOf(sharedSettings(m_data.settings));
    QByteArray text;
    withList(m_data, key.collection, [&]<class T>(const Records<T>& list) {
        if constexpr (hasId<T>) {
            if (const T* record = list.find(key.id)) text = textOf(*record);
        } else {
            if (m_log.isEmpty())
                for (const T& line : list) m_log.insert(idOf(line), textOf(line));
            text = m_log.value(key.id);
        }
    });
    return text;
}

QList<RecordEdit> editsBetween(const ShopData& before, const ShopData& now) {
    QList<RecordEdit> edits;
    ShopData::eachPair(before, now,
                       [&](const char* name, const auto& old, const auto& list) { edits << editsOf(name, old, list); });
    if (!(before.settings == now.settings)) {
        const QByteArray old = textOf(sharedSettings(before.settings)), text = textOf(sharedSettings(now.settings));
        if (old != text) edits << RecordEdit{settingsKey, old, text};
    }
    return edits;
}

void putRecords(ShopData& data, const QList<RecordEdit>& edits) {
    QHash<QString, QList<const RecordEdit*>> byList;
    for (const RecordEdit& edit : edits) byList[edit.key.collection] << &edit;
    ShopData::eachList(data, [&](const char* name, auto& list) {
        if (const auto found = byList.constFind(name); found != byList.constEnd()) putInto(list, *found);
    });
    for (const RecordEdit* edit : byList.value(settingsKey.collection))
        if (auto settings = recordFrom<AppSettings>(edit->now)) {
            settings->takeFields(FieldRule::OwnPc, data.settings);
            data.settings = std::move(*settings);
        }
}

static void addNames(QByteArray& names, const FieldInfos& fields) {
    for (const FieldInfo& field : fields) {
        names.append(field.key.data(), qsizetype(field.key.size())).append(' ');
        if (field.elements) addNames(names, field.elements());
    }
}

const QString& knownFields() {
    static const QString fields = [] {
        static const ShopData none;
        QByteArray names;
        addNames(names, AppSettings::fieldInfos());
        ShopData::eachList(none, [&]<class T>(const char*, const Records<T>&) { addNames(names, T::fieldInfos()); });
        return QString::fromLatin1(sha256Hex(names));
    }();
    return fields;
}

void writeSnapshot(JsonWriter& out, const ShopData& data) {
    out.beginObject();
    ShopData::eachList(data, [&](const char* name, const auto& list) {
        out.key(name);
        out.beginObject();
        for (const auto& record : list) toJson(out.key(idOf(record)), record);
        out.endObject();
    });
    out.key("settings");
    out.beginObject();
    toJson(out.key("settings"), sharedSettings(data.settings));
    out.endObject();
    out.endObject();
}

ShopData readSnapshot(const json::object& snapshot) {
    ShopData data;
    const auto eachRecord = [&](const char* name, auto visit) {
        if (const json::value* list = snapshot.if_contains(name); list && list->is_object())
            for (const auto& entry : list->get_object())
                if (entry.value().is_object()) visit(entry.value().get_object());
    };
    ShopData::eachList(data, [&]<class T>(const char* name, Records<T>& list) {
        eachRecord(name, [&](const json::object& record) { list.append(T::fromJson(record)); });
    });
    eachRecord("settings", [&](const json::object& settings) { data.settings = AppSettings::fromJson(settings); });
    return data;
}

bool lacksRecordsOf(const ShopData& copy, const ShopData& ours) {
    bool lacks = false;
    ShopData::eachPair(copy, ours, [&](const char*, const auto& list, const auto& own) {
        QSet<QString> ids;
        for (const auto& record : list) ids << idOf(record);
        for (const auto& record : own) {
            if constexpr (!hasId<std::remove_cvref_t<decltype(record)>>)
                if (!list.isEmpty() && record.at < list.at(0).at) continue;
            lacks |= !ids.contains(idOf(record));
        }
    });
    return lacks;
}

/// Calls visit(list) for customers and documents, which no two shops have in common.
template <class Visit>
static void eachOwnList(const ShopData& data, Visit visit) {
    visit(data.customers), visit(data.jobs), visit(data.sales), visit(data.purchases);
}

bool hasAnyOf(const ShopData& data, const QStringList& ids) {
    bool any = false;
    eachOwnList(data,
                [&](const auto& list) { any |= std::ranges::any_of(ids, [&](const QString& id) { return list.contains(id); }); });
    return any;
}

static QStringList ownIds(const ShopData& data, int most) {
    QStringList ids;
    eachOwnList(data, [&](const auto& list) {
        for (int i = 0, found = 0; i < list.size() && found < most; ++i)
            if (const QString& id = list.at(i).id; !data.settings.demoIds.contains(id)) ids << id, ++found;
    });
    return ids;
}

bool sharesRecords(const ShopData& other, const ShopData& ours) { return hasAnyOf(other, ownIds(ours, INT_MAX)); }
QStringList oldestIn(const ShopData& data) { return ownIds(data, 5); }

QStringList mediaIn(const QList<RecordChange>& changes) {
    QList<RecordEdit> records;
    for (const RecordChange& change : changes) records << RecordEdit{change.key, {}, change.json};
    ShopData data;
    putRecords(data, records);
    return mediaIn(data);
}

/// Two people made a job of one self check-in or visit. The later one reads of it where they work on.
template <class T>
static void tellOfSecondJobs(AppStore& store, const Records<T>& before, const Records<T>& records, const char* text) {
    const auto changed = before.difference(records);
    for (int i = changed.from; i < changed.end; ++i) {
        const T& known = before.at(i);
        const T* now = records.find(known.id);
        const Job* first = now && now->jobId != known.jobId ? store.job(now->jobId) : nullptr;
        if (!first || !store.job(known.jobId)) continue;
        const QString note = tr(text, {{"job", first->number}});
        store.editRecords([&](ShopData& data) {
            Job& second = *data.jobs.edit(known.jobId);
            second.notes << NoteEntry{.author = second.technician, .text = note, .system = true};
        });
        store.log(note);
    }
}

/// A PC may have kept the self check-in of a customer whose name nobody else knows any more.
static void forgetCheckIns(AppStore& store, const ShopData& before) {
    const Records<SelfCheckIn> checkIns = store.selfCheckIns();
    const auto changed = before.selfCheckIns.difference(checkIns);
    for (int i = changed.from; i < changed.endOfOther; ++i) {
        const Job* job = store.job(checkIns.at(i).jobId);
        const Customer* customer = job ? store.customer(job->customerId) : nullptr;
        if (!customer || !customer->anonymised) continue;
        const SelfCheckIn* known = before.selfCheckIns.find(checkIns.at(i).id);
        QStringList names{checkIns.at(i).name, known ? known->name : QString()};
        names.removeIf([&](const QString& name) { return name.isEmpty() || name == customer->name; });
        if (!names.isEmpty()) store.forgetPerson(customer->id, names);
    }
}

bool isContestedVisit(const RecordKey& key, const QByteArray& before, const QByteArray& one, const QByteArray& other) {
    if (key.collection != "appointments" || before.isNull() || one.isNull() || other.isNull()) return false;
    const auto read = [](const QByteArray& text) { return recordFrom<Appointment>(text).value_or(Appointment()); };
    const Appointment old = read(before), a = read(one), b = read(other);
    return a.cancelled != b.cancelled && (a.cancelled ? b : a).at != old.at;
}

void tellOfVisits(AppStore& store, const QStringList& ids) {
    for (const QString& id : ids) {
        const Appointment* visit = store.appointments().find(id);
        const Customer* customer = visit ? store.customer(visit->customerId) : nullptr;
        if (customer)
            store.log(tr(visit->cancelled ? customer_lines::cancelled : customer_lines::booked,
                         {{"name", customer->name}, {"time", fmtDateTime(visit->at)}}));
    }
}

void settleArrivals(AppStore& store, const ShopData& before) {
    const ShopData& now = store.data();
    const auto [from, end, endOfNow] = before.customers.difference(now.customers);
    QList<const Customer*> forgotten;
    for (int i = from; i < endOfNow; ++i)
        if (const Customer& customer = now.customers.at(i); customer.anonymised)
            if (const Customer* known = before.customers.find(customer.id); known && !known->anonymised) forgotten << known;
    for (const Customer* known : forgotten) store.forgetPerson(known->id, namesOf(*known));
    forgetCheckIns(store, before);
    tellOfSecondJobs(store, before.selfCheckIns, now.selfCheckIns,
                     TL_TEXT("Another PC made job {job} of the same self check-in."));
    tellOfSecondJobs(store, before.appointments, now.appointments,
                     TL_TEXT("Another PC made job {job} for the same appointment."));
}
