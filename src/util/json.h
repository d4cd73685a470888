#pragma once
#include <QByteArray>
#include <boost/json.hpp>
#include <memory>
#include <stdexcept>
#include <string_view>

class JsonWriter;

// Reading JSON into Boost's values. Unlike Boost's own functions these give
// every number exactly as it was written, and half a surrogate pair, which cut
// texts of older files contain, becomes U+FFFD instead of an error.

class JsonError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// Reads a whole text; throws JsonError.
boost::json::value parseJson(std::string_view text);

/// Writes a value as it stands, keys in their order.
void writeJson(JsonWriter& out, const boost::json::value& value);
QByteArray jsonText(const boost::json::value& value);  ///< the same as a text of its own

/// Reads values one by one out of a large text, so that no tree of the whole is needed.
class JsonStream {
public:
    explicit JsonStream(std::string_view text);
    ~JsonStream();

    /// The next value; it lives until the next call. Throws JsonError.
    const boost::json::value& value();
    /// Steps over this character and the blanks around it, if it comes next.
    bool skip(char c);
    void expect(char c);
    bool atEnd() const { return m_at == m_text.size(); }

private:
    void skipBlanks();

    struct Parser;
    std::string_view m_text;
    size_t m_at = 0;
    std::unique_ptr<Parser> m_parser;
};

/// The text with every escaped half of a surrogate pair replaced by U+FFFD.
std::string withoutHalfSurrogates(std::string_view json);

/// Reads a text with `read`; one that fails is tried again without half surrogate pairs.
template <class Read>
auto readingHalfSurrogates(std::string_view text, Read read) {
    try {
        return read(text);
    } catch (const JsonError&) {
        const std::string mended = withoutHalfSurrogates(text);
        if (mended == text) throw;
        return read(std::string_view(mended));
    }
}
