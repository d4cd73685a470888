#include "link/record_change.h"

#include "models/json_read.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace json = boost::json;

namespace {

QByteArray textOf(const json::value* value) { return value && value->is_object() ? jsonText(*value) : QByteArray(); }

qint64 numberIn(const json::value* value) {
    if (models::isMissing(value)) return 0;
    if (!value->is_number()) throw JsonError("a sequence number is no number");
    return value->is_int64() ? value->get_int64() : qint64(models::number(value));
}

}  // namespace

RecordChange RecordChange::fromJson(const json::object& o) {
    RecordChange change{.key = {models::text(o.if_contains("col")), models::text(o.if_contains("id"))},
                        .json = textOf(o.if_contains("json")),
                        .before = textOf(o.if_contains("before")),
                        .last = textOf(o.if_contains("last")),
                        .base = numberIn(o.if_contains("base")),
                        .at = models::moment(o.if_contains("at")).value_or(DateTime::now()),
                        .person = models::text(o.if_contains("person")),
                        .pcId = models::text(o.if_contains("device")),
                        .seq = numberIn(o.if_contains("seq"))};
    if (change.json.isNull() && change.last.isNull()) change.last = change.before;
    return change;
}

void toJson(JsonWriter& out, const RecordChange& change) {
    out.beginObject();
    out.key("col").value(change.key.collection);
    out.key("id").value(change.key.id);
    out.key("json").raw(change.json.isNull() ? "null" : std::string_view(change.json));
    if (!change.before.isNull()) out.key("before").raw(std::string_view(change.before));
    if (!change.last.isNull() && change.last != change.before) out.key("last").raw(std::string_view(change.last));
    out.key("base").value(change.base);
    out.key("at").value(change.at);
    out.key("person").value(change.person);
    out.key("device").value(change.pcId);
    out.key("seq").value(change.seq);
    out.endObject();
}

QString RecordChange::name() const { return key.name() + "/" + QString::number(at.micros()); }

QList<RecordChange> changesFrom(const json::value& list) {
    QList<RecordChange> changes;
    for (const json::object* object : models::maps(&list)) changes << RecordChange::fromJson(*object);
    return changes;
}

void write(JsonWriter& out, const QList<RecordChange>& changes) {
    out.beginArray();
    for (const RecordChange& change : changes) toJson(out, change);
    out.endArray();
}
