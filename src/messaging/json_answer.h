#pragma once
#include <QByteArray>
#include <boost/json.hpp>

/// What a service answered; null when it is no JSON.
boost::json::value jsonIn(const QByteArray& answer);
/// A member for models/json_read.h to read; none when `value` is no object or lacks it.
const boost::json::value* memberOf(const boost::json::value* value, const char* key);
