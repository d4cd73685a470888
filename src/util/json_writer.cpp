#include "util/json_writer.h"

#include <array>
#include <charconv>
#include "util/date_time.h"
#include "util/numbers.h"

namespace {

/// What an ASCII character becomes within quotes: 0 itself, 'u' a \u00xx escape, else the letter after the backslash.
constexpr std::array<char, 128> kEscapes = [] {
    std::array<char, 128> table{};
    for (int c = 0; c < 0x20; ++c) table[size_t(c)] = 'u';
    table['\b'] = 'b';
    table['\f'] = 'f';
    table['\n'] = 'n';
    table['\r'] = 'r';
    table['\t'] = 't';
    table['"'] = '"';
    table['\\'] = '\\';
    return table;
}();

char* writeEscaped(char* to, unsigned char c) {
    *to++ = '\\';
    *to++ = kEscapes[c];
    if (kEscapes[c] != 'u') return to;
    for (char digit : {'0', '0', "0123456789abcdef"[c >> 4], "0123456789abcdef"[c & 15]}) *to++ = digit;
    return to;
}

char* writeUtf8(char* to, char32_t c) {
    if (c < 0x800) {
        *to++ = char(0xC0 | c >> 6);
    } else {
        if (c < 0x10000) {
            *to++ = char(0xE0 | c >> 12);
        } else {
            *to++ = char(0xF0 | c >> 18);
            *to++ = char(0x80 | (c >> 12 & 0x3F));
        }
        *to++ = char(0x80 | (c >> 6 & 0x3F));
    }
    *to++ = char(0x80 | (c & 0x3F));
    return to;
}

/// The character at `at`, which moves on to the last unit it took.
char32_t codePoint(const char16_t*& at, const char16_t* end) {
    const char16_t c = *at;
    if (!QChar::isSurrogate(c)) return c;
    if (!QChar::isHighSurrogate(c) || at + 1 == end || !QChar::isLowSurrogate(at[1])) return QChar::ReplacementCharacter;
    return QChar::surrogateToUcs4(c, *++at);
}

}  // namespace

template <class Char>
void JsonWriter::quoted(const Char* text, qsizetype size) {
    const Char* const end = text + size;
    char* to = room(size * 6 + 2);  // at worst every character is an escape
    *to++ = '"';
    for (const Char* at = text; at != end; ++at) {
        const auto c = std::make_unsigned_t<Char>(*at);
        if (c < 0x80) {
            if (kEscapes[c] == 0) [[likely]]
                *to++ = char(c);
            else
                to = writeEscaped(to, static_cast<unsigned char>(c));
        } else if constexpr (sizeof(Char) == 1) {
            *to++ = char(c);
        } else {
            to = writeUtf8(to, codePoint(at, end));
        }
    }
    *to++ = '"';
    m_at = to;
}

void JsonWriter::grow(qsizetype bytes) {
    const qsizetype used = m_at ? m_at - m_text.constData() : 0;
    m_text.resize(std::max(used + bytes, 2 * m_text.size() + 256));
    char* const data = m_text.data();
    m_at = data + used;
    m_end = data + m_text.size();
}

void JsonWriter::append(std::string_view text) {
    char* const to = room(qsizetype(text.size()));
    m_at = std::copy(text.begin(), text.end(), to);
}

void JsonWriter::breakLine() {
    if (!m_indented) return;
    append("\n");
    m_at = std::fill_n(room(2 * m_depth), 2 * m_depth, ' ');
}

/// What belongs between the thing before and the one that comes now.
void JsonWriter::separate() {
    if (std::exchange(m_afterKey, false) || m_depth == 0) return;
    if (!std::exchange(m_first, false)) append(",");
    breakLine();
}

void JsonWriter::begin(char bracket) {
    separate();
    append({&bracket, 1});
    ++m_depth;
    m_first = true;
}

void JsonWriter::end(char bracket) {
    --m_depth;
    if (!std::exchange(m_first, false)) breakLine();
    append({&bracket, 1});
}

void JsonWriter::finishKey() {
    append(m_indented ? ": " : ":");
    m_afterKey = true;
}

JsonWriter& JsonWriter::key(std::string_view utf8) {
    value(utf8);
    finishKey();
    return *this;
}

JsonWriter& JsonWriter::key(QStringView text) {
    value(text);
    finishKey();
    return *this;
}

void JsonWriter::value(QStringView text) {
    separate();
    quoted(text.utf16(), text.size());
}

void JsonWriter::value(std::string_view utf8) {
    separate();
    quoted(utf8.data(), qsizetype(utf8.size()));
}

void JsonWriter::value(double number) {
    separate();
    m_at = writeReal(room(RealSize), number);
}

void JsonWriter::value(const DateTime& moment) {
    // In autumn the clocks show an hour twice, and a text without a zone means the first one.
    const DateTime::Parts p = moment.parts();
    const bool isClear =
        moment.isUtc() || DateTime::local(p.year, p.month, p.day, p.hour, p.minute, p.second, p.micros) == moment;
    char text[DateTime::IsoSize];
    const char* const end = (isClear ? moment : moment.toUtc()).writeIso(text);
    value(std::string_view(text, end));
}

void JsonWriter::value(const QStringList& texts) {
    beginArray();
    for (const QString& text : texts) value(text);
    endArray();
}

void JsonWriter::integer(qint64 number) {
    separate();
    char* const to = room(20);
    m_at = std::to_chars(to, to + 20, number).ptr;
}

void JsonWriter::raw(std::string_view json) {
    separate();
    append(json);
}

QByteArray JsonWriter::take() {
    m_text.truncate(m_at ? m_at - m_text.constData() : 0);
    m_at = m_end = nullptr;
    m_first = true;
    return std::exchange(m_text, {});
}
