/*
 * Reads a service's JSON without throwing a JsonError: what cannot be parsed becomes null, and
 * memberOf() accepts a null pointer, so lookups can be chained.
 */
#include "messaging/json_answer.h"

#include "util/json.h"

boost::json::value jsonIn(const QByteArray& answer) {
    try {
        return parseJson(std::string_view(answer.data(), size_t(answer.size())));
    } catch (const JsonError&) {
        return {};
    }
}

const boost::json::value* memberOf(const boost::json::value* value, const char* key) {
    const boost::json::object* object = value ? value->if_object() : nullptr;
    return object ? object->if_contains(key) : nullptr;
}
