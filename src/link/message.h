#pragma once
#include <QByteArray>
#include <boost/json/object.hpp>
#include <functional>
#include <optional>

#include "models/data_file.h"
#include "util/json_writer.h"

/// What one PC of the shop says to another: a JSON object. Nothing in it has to be there.
struct Message {
    boost::json::object fields;
    std::optional<ShopData> records;  ///< a full copy, under "snapshot"

    QString text(const char* key) const;
    QByteArray bytes(const char* key) const;  ///< from base64; empty for what is none
    qint64 number(const char* key) const;
    QList<qint64> numbers(const char* key) const;
    const boost::json::value* find(const char* key) const { return fields.if_contains(key); }
};

void write(JsonWriter& json, const QList<qint64>& numbers);
QByteArray writeMessage(const std::function<void(JsonWriter&)>& fields);
/// None for what is no JSON object.
std::optional<Message> readMessage(const QByteArray& text);
