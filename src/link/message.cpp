/*
 * Builds the JSON messages that PCs exchange and takes them apart again. readMessage() splits an
 * arriving object in two: a full copy goes to records, the rest to fields. The getters look only
 * in fields, so they don't find a copy that was read. A number or list of the wrong kind reads as
 * 0 or as empty.
 */
#include "link/message.h"

#include "link/shop_records.h"
#include "models/json_read.h"
#include "util/json.h"

QString Message::text(const char* key) const { return models::text(find(key)); }

// By default Qt skips characters that are not base64, and a damaged text would come out as other
// bytes.
QByteArray Message::bytes(const char* key) const {
    const auto decoded = QByteArray::fromBase64Encoding(text(key).toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
    return decoded ? *decoded : QByteArray();
}

// 5 is read, but 5.0 and "5" give 0.
qint64 Message::number(const char* key) const {
    const boost::json::value* value = find(key);
    return value && value->is_int64() ? value->get_int64() : 0;
}

QList<qint64> Message::numbers(const char* key) const {
    QList<qint64> numbers;
    if (const boost::json::value* list = find(key); list && list->is_array())
        for (const boost::json::value& number : list->get_array()) numbers << models::whole(&number);
    return numbers;
}

void write(JsonWriter& json, const QList<qint64>& numbers) {
    json.beginArray();
    for (const qint64 number : numbers) json.value(number);
    json.endArray();
}

QByteArray writeMessage(const std::function<void(JsonWriter&)>& fields) {
    JsonWriter json;
    json.beginObject();
    fields(json);
    json.endObject();
    return json.take();
}

std::optional<Message> readMessage(const QByteArray& text) {
    try {
        JsonStream in{std::string_view(text)};
        const boost::json::value& value = in.value();
        if (!value.is_object() || !in.atEnd()) return {};
        Message message;
        // A "snapshot" that is no object stays among the fields.
        for (const auto& [key, field] : value.get_object())
            if (key == "snapshot" && field.is_object())
                message.records = readSnapshot(field.get_object());  // without a copy: it may be very large
            else
                message.fields.insert_or_assign(key, field);
        return message;
    } catch (const JsonError&) {
        return {};
    }
}
