#include "link/message.h"

#include "link/shop_records.h"
#include "models/json_read.h"
#include "util/json.h"

QString Message::text(const char* key) const { return models::s(find(key)); }

QByteArray Message::bytes(const char* key) const {
    const auto decoded = QByteArray::fromBase64Encoding(text(key).toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
    return decoded ? *decoded : QByteArray();
}

qint64 Message::number(const char* key) const {
    const boost::json::value* value = find(key);
    return value && value->is_int64() ? value->get_int64() : 0;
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
        boost::json::value value = parseJson(std::string_view(text));
        if (!value.is_object()) return {};
        Message message{.fields = std::move(value.get_object())};
        if (const auto* records = message.find("snapshot"); records && records->is_object()) {
            message.records = readSnapshot(records->get_object());
            message.fields.erase("snapshot");
        }
        return message;
    } catch (const JsonError&) {
        return {};
    }
}
