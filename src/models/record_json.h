#pragma once
#include <boost/json/fwd.hpp>

#include "models/field_rules.h"

class JsonWriter;

// Every record is a plain value with two ways to JSON and back:
//
//     Job job = Job::fromJson(object);   // never fails: what is missing or wrong takes its default
//     toJson(writer, job, secrets);      // without secrets, passwords and unlock codes are written empty
//
// A text member that is "none" in the file is an empty text in memory.
//
// What its fields are subject to (models/field_rules.h) is asked by the rule:
//
//     job.eachText(FieldRule::Media, [&](const QString& file) { … });
//     settings.takeFields(FieldRule::OwnPc, mine);      // those fields become what they are in `mine`
//     settings.fillFields(FieldRule::Secret, current);  // the same, where they are empty
#define TL_RECORD(T)                                                                             \
    static T fromJson(const boost::json::object& o);                                             \
    static const FieldInfos& fieldInfos();                                                       \
    void eachText(FieldRule::Rule rule, const std::function<void(QString&)>& visit);             \
    void eachText(FieldRule::Rule rule, const std::function<void(const QString&)>& visit) const; \
    void takeFields(FieldRule::Rule rule, const T& from);                                        \
    void fillFields(FieldRule::Rule rule, const T& from);                                        \
    bool operator==(const T&) const = default
#define TL_RECORD_WRITER(T) void toJson(JsonWriter& out, const T& record, bool secrets = true)
