#pragma once
#include <QByteArray>
#include <QStringList>
#include <concepts>
#include <string_view>

class DateTime;

/// Writes JSON text piece by piece, keys in the order in which they come:
///
///     JsonWriter json;
///     json.beginObject();
///     json.key("name").value(customer.name);
///     json.key("points").value(customer.points);
///     json.endObject();
///     const QByteArray text = json.take();
///
/// Reals always have a fraction or an exponent, so that 5.0 never turns into the integer 5.
class JsonWriter {
public:
    enum class Layout { Compact, Indented };  ///< Indented: two spaces a level

    explicit JsonWriter(Layout layout = Layout::Compact) : m_indented(layout == Layout::Indented) {}
    JsonWriter(const JsonWriter&) = delete;
    JsonWriter& operator=(const JsonWriter&) = delete;

    void beginObject() { begin('{'); }
    void endObject() { end('}'); }
    void beginArray() { begin('['); }
    void endArray() { end(']'); }

    JsonWriter& key(std::string_view utf8);
    JsonWriter& key(QStringView text);

    void value(QStringView text);  ///< half a surrogate pair becomes U+FFFD
    void value(const QString& text) { value(QStringView(text)); }
    void value(std::string_view utf8);
    void value(const char* utf8) { value(std::string_view(utf8)); }
    void value(double number);  ///< what is not finite is written as 0.0
    void value(const DateTime& moment);
    void value(const QStringList& texts);
    void value(std::same_as<bool> auto flag) { raw(flag ? "true" : "false"); }
    void value(std::integral auto number)
        requires(!std::same_as<decltype(number), bool>)
    {
        integer(qint64(number));
    }
    void null() { raw("null"); }
    /// A value that is JSON text already.
    void raw(std::string_view json);

    bool isBrief = false;  ///< records leave out what reading them gives without a word

    /// The text written so far; the writer is as new afterwards.
    QByteArray take();

private:
    void begin(char bracket);
    void end(char bracket);
    void separate();
    void breakLine();
    void append(std::string_view text);
    void finishKey();
    void integer(qint64 number);
    template <class Char>
    void quoted(const Char* text, qsizetype size);
    /// Makes room for so many more bytes and returns where they go.
    char* room(qsizetype bytes) {
        if (m_end - m_at < bytes) grow(bytes);
        return m_at;
    }
    void grow(qsizetype bytes);

    QByteArray m_text;
    char* m_at = nullptr;
    char* m_end = nullptr;
    int m_depth = 0;
    bool m_indented;
    bool m_first = true;      ///< nothing stands in the innermost object or array yet
    bool m_afterKey = false;  ///< a value belongs here, not a separator
};
