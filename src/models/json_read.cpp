#include "models/json_read.h"

#include <algorithm>
#include <boost/json.hpp>
#include <cmath>
#include <limits>

#include "util/json.h"
#include "util/numbers.h"

namespace models {

namespace {

/// What many records say alike, such as a name or a note of the program, is one text in memory.
QString sharedText(std::string_view utf8) {
    constexpr size_t longest = 80, places = 4096;
    if (utf8.size() > longest) return QString::fromUtf8(utf8.data(), qsizetype(utf8.size()));
    struct Known {
        std::string utf8;
        QString text;
    };
    thread_local std::vector<Known> last(places);
    Known& known = last[std::hash<std::string_view>()(utf8) % places];
    if (known.utf8 != utf8) known = {std::string(utf8), QString::fromUtf8(utf8.data(), qsizetype(utf8.size()))};
    return known.text;
}

}  // namespace

bool isMissing(const Json* value) { return !value || value->is_null(); }

std::optional<std::string_view> stringIn(const Json* value) {
    if (!value || !value->is_string()) return {};
    return std::string_view(value->get_string());
}

QString text(const Json* value) {
    if (isMissing(value)) return {};
    if (const auto text = stringIn(value)) return sharedText(*text);
    return QString::fromUtf8(jsonText(*value));
}

double number(const Json* value) {
    if (!value) return 0;
    if (value->is_number()) {
        const double number = value->to_number<double>();
        return std::isfinite(number) ? number : 0;
    }
    return toReal(stringIn(value).value_or(std::string_view()));
}

qint64 whole(const Json* value, qint64 fallback) {
    if (!value) return fallback;
    if (value->is_int64()) return value->get_int64();
    if (value->is_number()) return toInt64(value->to_number<double>());
    const auto text = stringIn(value);
    return text ? toWhole(*text, fallback) : fallback;
}

int integer(const Json* value, int fallback) {
    return int(std::clamp<qint64>(whole(value, fallback), std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

std::optional<DateTime> moment(const Json* value) {
    if (const auto text = stringIn(value)) return DateTime::parse(*text);
    return isMissing(value) ? std::nullopt : DateTime::parse(text(value));
}

std::optional<DateTime> localTime(const Json* value) {
    const auto at = moment(value);
    return at ? std::optional(at->toLocal()) : std::nullopt;
}

std::vector<const boost::json::object*> maps(const Json* value) {
    std::vector<const boost::json::object*> objects;
    if (!value || !value->is_array()) return objects;
    objects.reserve(value->get_array().size());
    for (const Json& element : value->get_array())
        if (element.is_object()) objects.push_back(&element.get_object());
    return objects;
}

QStringList texts(const Json* value) {
    QStringList texts;
    if (value && value->is_array())
        for (const Json& element : value->get_array()) texts << text(&element);
    return texts;
}

}  // namespace models
