#include "models/record_codec.h"

#include "util/json.h"

namespace codec {

void read(QByteArray& to, const Json* from) {
    if (from && from->is_object() && !from->get_object().empty()) to = jsonText(*from);
}

void write(JsonWriter& out, const QByteArray& text, bool) {
    try {
        writeJson(out, parseJson(std::string_view(text.data(), size_t(text.size()))));
    } catch (const JsonError&) {
        out.raw("{}");  // never spoil the file around it
    }
}

}  // namespace codec
