#pragma once
#include <QStringList>
#include <boost/json/fwd.hpp>
#include <boost/json/string_view.hpp>
#include <optional>
#include <vector>

#include "models/enums.h"
#include "util/date_time.h"

// Tolerant reading of single JSON values, as every record does it. A value that
// is missing is nullptr, what `object.if_contains(key)` gives: none of these ever fails.
namespace models {

using Json = boost::json::value;

/// The value as text: numbers and flags in their text form, null and missing as the empty text.
QString text(const Json* value);
/// A number, or a text that holds one; else 0. Never infinite.
double number(const Json* value);
/// A number cut to a whole one, or a text that holds a whole number; else the fallback.
int integer(const Json* value, int fallback = 0);
qint64 whole(const Json* value, qint64 fallback = 0);  ///< the same, for large numbers
std::optional<DateTime> moment(const Json* value);
/// The same moment as the shop's records have it.
std::optional<DateTime> localTime(const Json* value);
/// The objects of an array; whatever else it holds is left out.
std::vector<const boost::json::object*> maps(const Json* value);
/// The elements of an array as texts.
QStringList texts(const Json* value);

bool isMissing(const Json* value);  ///< not there, or null
/// The text of a string value, else nothing.
std::optional<std::string_view> stringIn(const Json* value);

template <StoredEnum E>
std::optional<E> enumNamed(std::string_view name) {
    const auto texts = textsOf(E{});
    for (size_t i = 0; i < texts.size(); ++i)
        if (name == std::string_view(texts[i].name.data(), size_t(texts[i].name.size()))) return E(i);
    return {};
}

/// The value stored under its exact name, else the fallback.
template <StoredEnum E>
E enumOf(const Json* value, E fallback) {
    const auto name = stringIn(value);
    return name ? enumNamed<E>(*name).value_or(fallback) : fallback;
}

}  // namespace models
