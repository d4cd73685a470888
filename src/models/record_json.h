#pragma once
#include <boost/json/fwd.hpp>

class JsonWriter;

// Every record is a plain value with two ways to JSON and back:
//
//     Job job = Job::fromJson(object);   // never fails: what is missing or wrong takes its default
//     toJson(writer, job, secrets);      // without secrets, passwords and unlock codes are written empty
//
// A text member that is "none" in the file is an empty text in memory.
#define TL_RECORD(T)                                 \
    static T fromJson(const boost::json::object& o); \
    bool operator==(const T&) const = default
#define TL_RECORD_WRITER(T) void toJson(JsonWriter& out, const T& record, bool secrets = true)
