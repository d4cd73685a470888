#include "boardview/board_text.h"

#include <cmath>
#include <limits>
#include <utility>

#include "store/shop_errors.h"
#include "util/numbers.h"

namespace {
constexpr std::string_view blanks = " \t\v\f";

std::string_view trimmed(std::string_view text) {
    const size_t from = text.find_first_not_of(blanks);
    if (from == text.npos) return {};
    return text.substr(from, text.find_last_not_of(blanks) - from + 1);
}

/// No board is larger; beyond that a sum or a picture would lose its meaning.
bool readPlace(std::string_view word, double& number) {
    number = toReal(word, HUGE_VAL);
    return std::abs(number) < 1e9;
}
}  // namespace

std::string_view BoardLine::text() const { return trimmed(m_text); }

int BoardLine::count() const {
    int words = 0;
    for (BoardLine rest = *this; !rest.isEmpty(); rest.word()) ++words;
    return words;
}

std::string_view BoardLine::word() {
    const std::string_view rest = text(), word = rest.substr(0, rest.find_first_of(blanks));
    if (word.empty()) fail();
    m_text = rest.substr(word.size());
    return word;
}

bool BoardLine::hasNumbers(int count) const {
    BoardLine rest = *this;
    for (double number; count > 0; --count)
        if (rest.isEmpty() || !readPlace(rest.word(), number)) return false;
    return true;
}

double BoardLine::number(std::string_view word) const {
    double number = 0;
    if (!readPlace(word, number)) fail();
    return number;
}

double BoardLine::real() { return number(word()); }

int BoardLine::whole() {
    const qint64 number = toWhole(word(), std::numeric_limits<qint64>::max());
    if (!std::in_range<int>(number)) fail();
    return int(number);
}

QPointF BoardLine::point(double unit) {
    const double x = real() * unit;
    return {x, real() * unit};
}

std::string_view BoardLine::field() {
    const size_t tab = m_text.find('\t');
    std::string_view field = trimmed(m_text.substr(0, tab));
    m_text = tab == m_text.npos ? std::string_view() : m_text.substr(tab + 1);
    if (field.size() >= 2 && field.front() == '"' && field.back() == '"') field = field.substr(1, field.size() - 2);
    return field;
}

QPointF BoardLine::pointField(double unit) {
    const double x = number(field()) * unit;
    return {x, number(field()) * unit};
}

void BoardLine::fail() const {
    throw ShopFormatError(tr("This board file is damaged: line {line} cannot be read.", {{"line", m_number}}));
}

bool BoardLines::next() {
    constexpr std::string_view ends("\r\n\0", 3);
    while (!m_rest.empty()) {
        const size_t end = m_rest.find_first_of(ends);
        const std::string_view text = m_rest.substr(0, end);
        const char by = end == m_rest.npos ? '\n' : m_rest[end];
        m_rest = end == m_rest.npos ? std::string_view() : m_rest.substr(end + 1);
        // CR LF is one end.
        const bool isSecondHalf = by == '\n' && m_last == '\r' && text.empty();
        m_last = by;
        if (!isSecondHalf) ++m_number;
        line = BoardLine(text, m_number);
        if (!line.isEmpty()) return true;
    }
    return false;
}
