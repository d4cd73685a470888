#include "link/shop_records.h"

#include <QCryptographicHash>
#include <unordered_set>

#include "store/media_name.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace json = boost::json;

namespace {

template <class T>
constexpr bool hasId = requires(const T& t) { t.id; };

AppSettings sharedSettings(AppSettings settings) {
    keepOwnSettings(AppSettings(), settings);
    return settings;
}

template <class T>
QByteArray textOf(const T& record) {
    JsonWriter out;
    toJson(out, record);
    return out.take();
}

/// Records without an id go by what they say.
template <class T>
QString idOf(const T& record) {
    if constexpr (hasId<T>)
        return record.id;
    else
        return QString::fromLatin1(QCryptographicHash::hash(textOf(record), QCryptographicHash::Sha256).first(8).toHex());
}

template <class T>
std::optional<T> recordFrom(const QByteArray& text) {
    if (text.isNull()) return {};
    const json::value value = parseJson(std::string_view(text));
    if (!value.is_object()) throw JsonError("not a record");
    T record = T::fromJson(value.get_object());
    if constexpr (std::is_same_v<T, Job>)
        if (!isOpen(record.status)) record.unlockCode = record.unlockPattern = QString();
    return record;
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

/// Calls visit(name, list of a, list of b) for each list.
template <class A, class B, class Visit>
void withBoth(A& a, B& b, Visit visit) {
    ShopData::eachList(a, [&]<class ListA>(const char* name, ListA& listA) {
        ShopData::eachList(b, [&]<class ListB>(const char* other, ListB& listB) {
            if constexpr (std::is_same_v<std::remove_const_t<ListA>, std::remove_const_t<ListB>>)
                if (name == std::string_view(other)) visit(name, listA, listB);
        });
    });
}

/// How many records both lists begin with: mostly all, or all but the last ones.
template <class T>
int sharedBeginning(const Records<T>& a, const Records<T>& b) {
    const int most = std::min(a.size(), b.size());
    int shared = 0;
    while (shared < most && &a.at(shared) == &b.at(shared)) ++shared;
    return shared;
}

template <class T>
bool isShared(const Records<T>& a, const Records<T>& b) {
    return a.size() == b.size() && sharedBeginning(a, b) == a.size();
}

template <class T>
QList<RecordEdit> editsOf(const QString& collection, const Records<T>& before, const Records<T>& now) {
    if (isShared(before, now)) return {};
    const int start = sharedBeginning(before, now);

    std::unordered_set<const T*> shared;
    for (int i = start; i < before.size(); ++i) shared.insert(&before.at(i));
    QList<const T*> fresh;
    for (int i = start; i < now.size(); ++i)
        if (!shared.erase(&now.at(i))) fresh << &now.at(i);

    QHash<QString, const T*> old;
    for (int i = start; i < before.size(); ++i)
        if (shared.contains(&before.at(i))) old.insert(idOf(before.at(i)), &before.at(i));

    QList<RecordEdit> edits;
    for (const T* record : fresh) {
        const QString id = idOf(*record);
        const T* previous = old.take(id);
        if (previous && *previous == *record) continue;
        edits << RecordEdit{{collection, id}, previous ? textOf(*previous) : QByteArray(), textOf(*record)};
    }
    for (int i = start; i < before.size() && !old.isEmpty(); ++i)
        if (shared.contains(&before.at(i)))
            if (const QString id = idOf(before.at(i)); old.remove(id)) edits << RecordEdit{{collection, id}, textOf(before.at(i)), {}};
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
            int at = list.size();
            while (at > 0 && list.at(at - 1).at > record->at) --at;
            if (at == 0 || list.at(at - 1) != *record) list.insert(at, std::move(*record));
        }
    }
}

}  // namespace

void keepOwnSettings(const AppSettings& own, AppSettings& arrived) {
    arrived.checkInDraft = own.checkInDraft;
    arrived.largeText = own.largeText;
}

bool isSynced(const RecordKey& key) {
    static const ShopData none;
    return key == settingsKey || withList(none, key.collection, [](const auto&) {});
}

RecordKey keyOf(const QString& collection, const QByteArray& json) {
    if (collection == settingsKey.collection) return settingsKey;
    RecordKey key{collection, {}};
    static const ShopData none;
    withList(none, collection, [&]<class T>(const Records<T>&) { key.id = idOf(*recordFrom<T>(json)); });
    return key;
}

QByteArray ownForm(const RecordKey& key, const QByteArray& text) {
    QByteArray own;
    const auto read = [&]<class T>(const Records<T>&) {
        if (const std::optional<T> record = recordFrom<T>(text); record && idOf(*record) == key.id) own = textOf(*record);
    };
    try {
        static const ShopData none;
        if (key == settingsKey) {
            if (const auto settings = recordFrom<AppSettings>(text)) own = textOf(sharedSettings(*settings));
        } else {
            withList(none, key.collection, read);
        }
    } catch (const std::exception&) {  // what nobody can read is no record
    }
    return own;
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
    withBoth(before, now, [&](const char* name, const auto& old, const auto& list) { edits << editsOf(name, old, list); });
    if (!(before.settings == now.settings)) {
        const QByteArray old = textOf(sharedSettings(before.settings)), text = textOf(sharedSettings(now.settings));
        if (old != text) edits << RecordEdit{settingsKey, old, text};
    }
    return edits;
}

ListChanges changedLists(const ShopData& copy, const ShopData& data) {
    ListChanges changes;
    changes.lists.settings = data.settings;
    withBoth(copy, data, [&](const char* name, const auto& old, const auto& list) {
        if (isShared(old, list)) return;
        changes.names << name;
        withBoth(changes.lists, data, [&](const char* other, auto& changed, const auto&) {
            if constexpr (std::is_same_v<decltype(changed), std::remove_cvref_t<decltype(list)>&>)
                if (name == std::string_view(other)) changed = list;
        });
    });
    return changes;
}

void follow(ShopData& copy, const ListChanges& changes) {
    copy.settings = changes.lists.settings;
    withBoth(copy, changes.lists, [&](const char* name, auto& old, const auto& list) {
        if (changes.names.contains(name)) old = list;
    });
}

void putRecords(ShopData& data, const QList<RecordEdit>& edits) {
    QHash<QString, QList<const RecordEdit*>> byList;
    for (const RecordEdit& edit : edits) byList[edit.key.collection] << &edit;
    ShopData::eachList(data, [&](const char* name, auto& list) {
        if (const auto found = byList.constFind(name); found != byList.constEnd()) putInto(list, *found);
    });
    for (const RecordEdit* edit : byList.value(settingsKey.collection))
        if (auto settings = recordFrom<AppSettings>(edit->now)) {
            keepOwnSettings(data.settings, *settings);
            data.settings = std::move(*settings);
        }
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

QStringList mediaIn(const ShopData& data) {
    QStringList names{data.settings.logoFile};
    for (const Job& job : data.jobs) names << job.mediaFiles();
    for (const Purchase& purchase : data.purchases) names << purchase.photo;
    for (const ManualEntry& manual : data.manuals) names << manual.file;
    for (const UsedDevice& device : data.usedDevices) names << device.signature;
    names.removeDuplicates();
    names.removeIf([](const QString& name) { return !isSafeMediaName(name); });
    return names;
}
