#pragma once
#include <boost/json.hpp>
#include <tuple>

#include "models/built_in_names.h"
#include "models/former_field.h"
#include "models/json_read.h"
#include "models/ordered_map.h"
#include "models/record_json.h"
#include "util/ids.h"
#include "util/json.h"
#include "util/json_writer.h"

// How records become JSON and back. A record names its fields once, in the order
// of the file:
//
//     template <> struct Codec<Payment> {
//         static Payment blank() { return {.id = {}, .at = {}}; }
//         static constexpr auto fields = std::tuple(
//             field("id", &Payment::id, OwnId), field("at", &Payment::at), …);
//     };
//     TL_CODEC(Payment)
//
// `blank` makes a record to read into, without the cost of a new id and the
// clock; its members are the defaults for what is missing or wrong in the file.
// Only a date that a record must have becomes the present moment.
// `finish(record, object)`, where there is one, does what only one record does.

template <class T>
struct Codec;

using namespace FieldRule;

template <class T, class M>
struct Field {
    std::string_view key;
    M T::*member;
    unsigned rules;
    std::string_view formerKey;  ///< read when the key is missing
};

template <class T, class M>
constexpr Field<T, M> field(std::string_view key, M T::*member, unsigned rules = Always, std::string_view formerKey = {}) {
    return {key, member, rules, formerKey};
}

/// A key that always has this value and is not read.
struct Constant {
    std::string_view key;
    int value;
};

namespace codec {

using models::Json;

template <class T>
concept Record = requires(const boost::json::object& o) {
    T::fromJson(o);
};

template <class T>
const T& blank() {
    static const T blank = Codec<T>::blank();
    return blank;
}

// Reading. Each leaves the target as it is where the file has nothing to say.

inline void read(QString& to, const Json* from) {
    if (!models::isMissing(from)) to = models::text(from);
}
inline void read(bool& to, const Json* from) {
    if (from && from->is_bool()) to = from->get_bool();
}
inline void read(int& to, const Json* from) { to = models::integer(from, to); }
inline void read(qint64& to, const Json* from) { to = models::whole(from, to); }
inline void read(double& to, const Json* from) {
    if (!models::isMissing(from)) to = models::number(from);
}
inline void read(DateTime& to, const Json* from) { to = models::localTime(from).value_or(DateTime::now()); }
inline void read(std::optional<DateTime>& to, const Json* from) { to = models::localTime(from); }
inline void read(std::optional<bool>& to, const Json* from) {
    if (from && from->is_bool()) to = from->get_bool();
}
/// An object of another's making, kept as its JSON text.
void read(QByteArray& to, const Json* from);
template <StoredEnum E>
void read(E& to, const Json* from) {
    to = models::enumOf(from, to);
}
template <StoredEnum E>
void read(std::optional<E>& to, const Json* from) {
    if (const auto name = models::stringIn(from)) to = models::enumNamed<E>(*name);
}
template <class Number>
requires std::is_arithmetic_v<Number>
void read(std::optional<Number>& to, const Json* from) {
    if (!models::isMissing(from)) read(to.emplace(), from);
}
inline void read(QStringList& to, const Json* from) {
    if (from && from->is_array()) to = models::texts(from);
}
template <StoredEnum E>
void read(QList<E>& to, const Json* from) {
    if (!from || !from->is_array()) return;
    for (const Json& element : from->get_array())
        if (const auto name = models::stringIn(&element))
            if (const auto value = models::enumNamed<E>(*name); value && !to.contains(*value)) to << *value;
}
template <Record T>
void read(QList<T>& to, const Json* from) {
    const auto objects = models::maps(from);
    to.reserve(qsizetype(objects.size()));
    for (const auto* object : objects) to << T::fromJson(*object);
}
template <Record T>
void read(T& to, const Json* from) {
    if (from && from->is_object()) to = T::fromJson(from->get_object());
}
template <class V>
void read(OrderedMap<V>& to, const Json* from) {
    if (!from || !from->is_object()) return;
    for (const auto& entry : from->get_object()) {
        const QString key = QString::fromUtf8(entry.key().data(), qsizetype(entry.key().size()));
        read(to[key], &entry.value());
    }
}

/// Finds the fields of an object written by us without looking them up: they come in order.
class FieldCursor {
public:
    explicit FieldCursor(const boost::json::object& object) : m_object(object), m_next(object.begin()) {}

    const Json* find(std::string_view key) {
        if (m_next != m_object.end() && std::string_view(m_next->key()) == key) return &(m_next++)->value();
        const auto found = m_object.find(key);
        if (found == m_object.end()) return nullptr;
        m_next = found + 1;
        return &found->value();
    }

    const boost::json::object& object() const { return m_object; }

private:
    const boost::json::object& m_object;
    boost::json::object::const_iterator m_next;
};

template <class T, class M>
void readField(T& record, const Field<T, M>& f, FieldCursor& cursor) {
    const Json* value = cursor.find(f.key);
    if (!f.formerKey.empty() && models::isMissing(value)) value = cursor.object().if_contains(f.formerKey);
    M& member = record.*f.member;
    read(member, value);
    if constexpr (std::is_same_v<M, QString>) {
        if (((f.rules & OwnId) && member.isEmpty()) || ((f.rules & StoredId) && models::isMissing(value))) member = newId();
        if (f.rules & BuiltInName) member = builtInName(member);
    }
}
template <class T>
void readField(T&, const Constant&, FieldCursor&) {}

template <class T>
void readFields(T& record, const boost::json::object& object) {
    FieldCursor cursor(object);
    std::apply([&](const auto&... f) { (readField(record, f, cursor), ...); }, Codec<T>::fields);
    if constexpr (requires { Codec<T>::finish(record, object); }) Codec<T>::finish(record, object);
}

template <class T>
T readRecord(const boost::json::object& object) {
    T record = blank<T>();
    readFields(record, object);
    return record;
}

// Writing.

void write(JsonWriter& out, const QByteArray& text, bool secrets);

template <class M>
void write(JsonWriter& out, const M& value, bool secrets) {
    if constexpr (StoredEnum<M>) {
        const QLatin1String name = textsOf(value)[size_t(value)].name;
        out.value(std::string_view(name.data(), size_t(name.size())));
    } else if constexpr (Record<M>) {
        toJson(out, value, secrets);
    } else {
        out.value(value);
    }
}
template <class M>
void write(JsonWriter& out, const std::optional<M>& value, bool secrets) {
    value ? write(out, *value, secrets) : out.null();
}
template <class M>
void write(JsonWriter& out, const QList<M>& list, bool secrets) {
    out.beginArray();
    for (const M& element : list) write(out, element, secrets);
    out.endArray();
}
template <class V>
void write(JsonWriter& out, const OrderedMap<V>& map, bool secrets) {
    out.beginObject();
    for (const auto& [key, value] : map) {
        out.key(QStringView(key));
        write(out, value, secrets);
    }
    out.endObject();
}

/// Whether a missing key gives what `blank` has. A moment that is missing is now, and an id a new one.
template <class T, class M>
constexpr bool mayBeMissing(const Field<T, M>& f) {
    return !std::is_same_v<M, DateTime> && !(f.rules & (OwnId | StoredId));
}

template <class T, class M>
void writeField(JsonWriter& out, const T& record, const Field<T, M>& f, bool secrets) {
    const M& value = record.*f.member;
    const bool isOmitted = (f.rules & OmitDefault) || (out.isBrief && mayBeMissing(f));
    if (isOmitted && value == blank<T>().*f.member) return;
    out.key(f.key);
    if ((f.rules & Secret) && !secrets) return out.value("");
    if constexpr (std::is_same_v<M, QString>)
        if ((f.rules & NullEmpty) && value.isEmpty()) return out.null();
    if constexpr (std::is_same_v<M, QStringList>)
        if (f.rules & Sorted) {
            M sorted = value;
            sorted.sort();
            return write(out, sorted, secrets);
        }
    write(out, value, secrets);
}
template <class T>
void writeField(JsonWriter& out, const T&, const Constant& constant, bool) {
    out.key(constant.key).value(constant.value);
}

template <class T>
void writeRecord(JsonWriter& out, const T& record, bool secrets) {
    out.beginObject();
    std::apply([&](const auto&... f) { (writeField(out, record, f, secrets), ...); }, Codec<T>::fields);
    out.endObject();
}

// What the fields are subject to.

template <class M>
struct ElementOf {
    using Type = void;
};
template <Record T>
struct ElementOf<QList<T>> {
    using Type = T;
};

template <class T, class M>
FieldInfo infoOf(const Field<T, M>& f) {
    using Element = typename ElementOf<M>::Type;
    if constexpr (std::is_void_v<Element>)
        return {f.key, f.rules, nullptr};
    else
        return {f.key, f.rules, &Element::fieldInfos};
}
inline FieldInfo infoOf(const Constant& constant) { return {constant.key, Always, nullptr}; }

template <class T>
const FieldInfos& fieldInfos() {
    static const FieldInfos infos = std::apply([](const auto&... f) { return FieldInfos{infoOf(f)...}; }, Codec<T>::fields);
    return infos;
}

/// Calls visit(field) for those with this rule.
template <class T, class Visit>
void eachField(Rule rule, Visit visit) {
    const auto look = [&]<class F>(const F& f) {
        if constexpr (!std::is_same_v<F, Constant>)
            if (f.rules & rule) visit(f);
    };
    std::apply([&](const auto&... f) { (look(f), ...); }, Codec<T>::fields);
}

template <class T, class Visit>
void eachText(T& record, Rule rule, const Visit& visit) {
    eachField<std::remove_const_t<T>>(rule, [&]<class R, class M>(const Field<R, M>& f) {
        if constexpr (std::is_same_v<M, QString>)
            visit(record.*f.member);
        else if constexpr (!std::is_void_v<typename ElementOf<M>::Type>)
            for (auto& element : record.*f.member) element.eachText(rule, visit);
    });
}

template <class T>
void takeFields(T& record, Rule rule, const T& from) {
    eachField<T>(rule, [&](const auto& f) { record.*f.member = from.*f.member; });
}
template <class T>
void fillFields(T& record, Rule rule, const T& from) {
    eachField<T>(rule, [&]<class R, class M>(const Field<R, M>& f) {
        if (record.*f.member == M{}) record.*f.member = from.*f.member;
    });
}

// What a field was when papers were given.

template <class M>
QString formerText(const M& value) {
    if constexpr (std::is_same_v<M, QString>) {
        return value;
    } else {
        JsonWriter out;
        write(out, value, true);
        return QString::fromUtf8(out.take());
    }
}

template <class T, class M>
void readFormer(T& record, const Field<T, M>& f, const QString& was) {
    M& member = record.*f.member;
    if constexpr (std::is_same_v<M, QString>) {
        member = was;
    } else {
        M value = blank<T>().*f.member;
        try {
            const Json json = parseJson(was.toStdString());
            read(value, &json);
            member = value;
        } catch (const JsonError&) {  // whoever wrote it: the paper says what the record says
        }
    }
}

inline bool isOf(const FormerField& former, std::string_view field) {
    return former.field == QLatin1String(field.data(), qsizetype(field.size()));
}

template <class T>
T asOf(const T& record, DateTime at) {
    T then = record;
    eachField<T>(OnPapers, [&](const auto& f) {
        const FormerField* next = nullptr;  // what it was until the first change after that moment
        for (const FormerField& former : record.former)
            if (isOf(former, f.key) && former.until >= at && (!next || former.until < next->until)) next = &former;
        if (next) readFormer(then, f, next->was);
    });
    return then;
}

template <class T>
std::optional<DateTime> changedSince(const T& record, DateTime at, std::string_view field) {
    const T then = asOf(record, at);
    std::optional<DateTime> last;
    eachField<T>(OnPapers, [&](const auto& f) {
        if ((!field.empty() && f.key != field) || then.*f.member == record.*f.member) return;
        for (const FormerField& former : record.former)
            if (isOf(former, f.key)) last = std::max(last, std::optional(former.until));
    });
    return last;
}

/// `wasShown(rules, since)` tells whether papers show what such a field has been since that moment, or ever. If not, what it
/// was before stands for both, and goes once the field says so again.
template <class T, class Shown>
void keepFormer(T& record, const T& before, const Shown& wasShown) {
    const DateTime now = DateTime::now();
    eachField<T>(OnPapers, [&](const auto& f) {
        if (record.*f.member == before.*f.member) return;
        FormerField* last = nullptr;
        for (FormerField& former : record.former)
            if (isOf(former, f.key) && (!last || former.until >= last->until)) last = &former;
        if (wasShown(f.rules, last ? std::optional(last->until) : std::nullopt))
            record.former << FormerField{now, QString::fromLatin1(f.key.data(), qsizetype(f.key.size())),
                                         formerText(before.*f.member)};
        else if (last && last->was == formerText(record.*f.member))
            record.former.removeAt(last - record.former.data());
        else if (last)
            last->until = now;
    });
}

}  // namespace codec

#define TL_CODEC(T)                                                                           \
    T T::fromJson(const boost::json::object& object) { return codec::readRecord<T>(object); } \
    TL_CODEC_BUT_READING(T)
/// For a record that is read in a way of its own.
#define TL_CODEC_BUT_READING(T)                                                                                                 \
    void toJson(JsonWriter& out, const T& record, bool secrets) { codec::writeRecord(out, record, secrets); }                   \
    const FieldInfos& T::fieldInfos() { return codec::fieldInfos<T>(); }                                                        \
    void T::eachText(FieldRule::Rule rule, const std::function<void(QString&)>& visit) { codec::eachText(*this, rule, visit); } \
    void T::eachText(FieldRule::Rule rule, const std::function<void(const QString&)>& visit) const {                            \
        codec::eachText(*this, rule, visit);                                                                                    \
    }                                                                                                                           \
    void T::takeFields(FieldRule::Rule rule, const T& from) { codec::takeFields(*this, rule, from); }                           \
    void T::fillFields(FieldRule::Rule rule, const T& from) { codec::fillFields(*this, rule, from); }
/// For a record that papers show. It defines keepFormer() itself.
#define TL_ON_PAPERS_CODEC(T)                                                            \
    T T::asOf(DateTime at) const { return codec::asOf(*this, at); }                      \
    std::optional<DateTime> T::changedSince(DateTime at, std::string_view field) const { \
        return codec::changedSince(*this, at, field);                                    \
    }
