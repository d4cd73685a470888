#include "util/json.h"

#include <array>
#include <boost/json/basic_parser_impl.hpp>
#include <charconv>
#include <optional>

#include "util/json_writer.h"

namespace json = boost::json;

namespace {

constexpr size_t kMaxDepth = 500;

/// Builds values as Boost's own parser does, but reads reals exactly: Boost 1.81 can be off by the last bit.
struct Builder {
    static constexpr size_t max_object_size = json::object::max_size();
    static constexpr size_t max_array_size = json::array::max_size();
    static constexpr size_t max_key_size = json::string::max_size();
    static constexpr size_t max_string_size = json::string::max_size();
    using Error = json::error_code;
    using Text = json::string_view;

    json::value_stack stack;

    bool on_document_begin(Error&) { return true; }
    bool on_document_end(Error&) { return true; }
    bool on_object_begin(Error&) { return true; }
    bool on_object_end(size_t n, Error&) { return stack.push_object(n), true; }
    bool on_array_begin(Error&) { return true; }
    bool on_array_end(size_t n, Error&) { return stack.push_array(n), true; }
    bool on_key_part(Text s, size_t, Error&) { return stack.push_chars(s), true; }
    bool on_key(Text s, size_t, Error&) { return stack.push_key(s), true; }
    bool on_string_part(Text s, size_t, Error&) { return stack.push_chars(s), true; }
    bool on_string(Text s, size_t, Error&) { return stack.push_string(s), true; }
    bool on_number_part(Text, Error&) { return true; }
    bool on_int64(int64_t i, Text, Error&) { return stack.push_int64(i), true; }
    bool on_uint64(uint64_t u, Text, Error&) { return stack.push_uint64(u), true; }
    bool on_double(double rough, Text text, Error&) {
        double exact = rough;
        std::from_chars(text.data(), text.data() + text.size(), exact);
        return stack.push_double(exact), true;
    }
    bool on_bool(bool b, Error&) { return stack.push_bool(b), true; }
    bool on_null(Error&) { return stack.push_null(), true; }
    bool on_comment_part(Text, Error&) { return true; }
    bool on_comment(Text, Error&) { return true; }
};

json::parse_options options() {
    json::parse_options options;
    options.max_depth = kMaxDepth;
    return options;
}

/// The code unit of the \uXXXX at this place, or -1.
int escapedUnit(std::string_view json, size_t at) {
    unsigned unit = 0;
    if (at + 6 > json.size() || json.substr(at, 2) != "\\u") return -1;
    const char *from = json.data() + at + 2, *to = from + 4;
    return std::from_chars(from, to, unit, 16).ptr == to ? int(unit) : -1;
}

}  // namespace

std::string withoutHalfSurrogates(std::string_view json) {
    std::string mended(json);
    for (size_t at = mended.find('\\'); at != std::string::npos; at = mended.find('\\', at)) {
        const int unit = escapedUnit(mended, at), next = escapedUnit(mended, at + 6);
        const bool pair = unit >= 0xD800 && unit < 0xDC00 && next >= 0xDC00 && next < 0xE000;
        if (!pair && unit >= 0xD800 && unit < 0xE000) mended.replace(at, 6, "\\ufffd");
        at += pair ? 12 : unit >= 0 ? 6 : 2;
    }
    return mended;
}

struct JsonStream::Parser {
    // One record after another is built in this same memory.
    std::array<unsigned char, size_t(256) * 1024> buffer;
    json::monotonic_resource memory{buffer.data(), buffer.size()};
    json::basic_parser<Builder> parser{options()};
    std::optional<json::value> value;

    /// Reads one value from the front of the text and returns how long it was.
    size_t read(std::string_view text) {
        value.reset();
        memory.release();
        parser.reset();
        parser.handler().stack.reset(&memory);
        json::error_code error;
        const size_t used = parser.write_some(false, text.data(), text.size(), error);
        if (error) throw JsonError(error.message());
        value.emplace(parser.handler().stack.release());
        return used;
    }
};

JsonStream::JsonStream(std::string_view text) : m_text(text), m_parser(std::make_unique<Parser>()) {
    if (m_text.starts_with("\xEF\xBB\xBF")) m_at = 3;
    skipBlanks();
}

JsonStream::~JsonStream() = default;

const json::value& JsonStream::value() {
    m_at += m_parser->read(m_text.substr(m_at));
    skipBlanks();
    return *m_parser->value;
}

bool JsonStream::skip(char c) {
    if (m_at == m_text.size() || m_text[m_at] != c) return false;
    ++m_at;
    skipBlanks();
    return true;
}

void JsonStream::expect(char c) {
    if (!skip(c)) throw JsonError(std::string("'") + c + "' expected at byte " + std::to_string(m_at));
}

void JsonStream::skipBlanks() { m_at = std::min(m_text.find_first_not_of(" \t\r\n", m_at), m_text.size()); }

json::value parseJson(std::string_view text) {
    return readingHalfSurrogates(text, [](std::string_view whole) {
        JsonStream stream(whole);
        json::value value(stream.value(), json::storage_ptr());
        if (!stream.atEnd()) throw JsonError("text after the end");
        return value;
    });
}

void writeJson(JsonWriter& out, const json::value& value) {
    switch (value.kind()) {
        case json::kind::null:
            return out.null();
        case json::kind::bool_:
            return out.value(value.get_bool());
        case json::kind::int64:
            return out.value(value.get_int64());
        case json::kind::uint64:
            return out.raw(std::to_string(value.get_uint64()));
        case json::kind::double_:
            return out.value(value.get_double());
        case json::kind::string:
            return out.value(std::string_view(value.get_string()));
        case json::kind::array:
            out.beginArray();
            for (const json::value& element : value.get_array()) writeJson(out, element);
            return out.endArray();
        case json::kind::object:
            out.beginObject();
            for (const auto& [key, element] : value.get_object()) {
                out.key(std::string_view(key));
                writeJson(out, element);
            }
            return out.endObject();
    }
}

QByteArray jsonText(const json::value& value) {
    JsonWriter out;
    writeJson(out, value);
    return out.take();
}
