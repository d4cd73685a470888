#pragma once
#include <QPointF>
#include <string_view>

/// One line of a board file, taken apart word by word.
class BoardLine {
public:
    BoardLine() = default;
    BoardLine(std::string_view text, int number) : m_text(text), m_number(number) {}

    std::string_view text() const;  ///< what is left of it, without blanks around it
    bool isEmpty() const { return text().empty(); }
    bool startsWith(std::string_view start) const { return text().starts_with(start); }
    int count() const;                 ///< of the words that are left
    bool hasNumbers(int count) const;  ///< whether the next words are numbers

    // Each takes the next word away. A line that lacks it, or has something else there, is damaged.
    std::string_view word();
    double real();
    int whole();
    QPointF point(double unit = 1);
    // The same where tabs part the fields, which may be empty, from the line's start. Quotes around a field are dropped.
    std::string_view field();
    QPointF pointField(double unit = 1);

    /// Throws ShopFormatError, which names the line.
    [[noreturn]] void fail() const;

private:
    double number(std::string_view word) const;
    std::string_view m_text;  // with the tabs at its start, which part empty fields
    int m_number = 0;
};

/// The lines of a board file that hold something. Line ends of all systems, and zero bytes, end a line.
class BoardLines {
public:
    explicit BoardLines(std::string_view text) : m_rest(text) {}
    bool next();
    BoardLine line;  ///< the one that next() found

private:
    std::string_view m_rest;
    int m_number = 0;
    char m_last = 0;
};
