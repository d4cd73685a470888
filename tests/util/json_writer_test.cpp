#include "util/json_writer.h"

#include <boost/json.hpp>
#include "util/date_time.h"

namespace {

void writeSample(JsonWriter& json) {
    json.beginObject();
    json.key("name").value(u"Åse \"Ø\"\n€ 😀");
    json.key("free").value(true);
    json.key("price").value(5.0);
    json.key("count").value(5);
    json.key("at").value(DateTime::utc(2026, 12, 31, 9, 5));
    json.key("none").null();
    json.key("empty").beginArray();
    json.endArray();
    json.key("lines").beginArray();
    json.beginObject();
    json.key(u"æ").value("ø");
    json.endObject();
    json.beginObject();
    json.endObject();
    json.value(1e21);
    json.endArray();
    json.endObject();
}

TEST(JsonWriter, KeepsOrderAndKindsOfNumbers) {
    JsonWriter json;
    for (int round = 0; round < 2; ++round) {
        writeSample(json);
        EXPECT_EQ(json.take(), R"({"name":"Åse \"Ø\"\n€ 😀","free":true,"price":5.0,"count":5,"at":"2026-12-31T09:05:00.000Z",)"
                               R"("none":null,"empty":[],"lines":[{"æ":"ø"},{},1e+21]})")
            << "a taken writer starts anew";
    }
}

TEST(JsonWriter, IndentsByTwoBlanks) {
    JsonWriter json(JsonWriter::Layout::Indented);
    json.beginObject();
    json.key("a").beginArray();
    json.value(1);
    json.value("x");
    json.endArray();
    json.key("b").beginObject();
    json.endObject();
    json.endObject();
    EXPECT_EQ(json.take(), "{\n  \"a\": [\n    1,\n    \"x\"\n  ],\n  \"b\": {}\n}");
}

TEST(JsonWriter, AnyTextReadsBack) {
    QString all;
    for (char16_t c = 0; c < 0xD800; ++c) all += QChar(c);
    for (char32_t c : {U'\uE000', U'\uFFFF', U'\U00010000', U'\U0010FFFF'}) all += QString::fromUcs4(&c, 1);
    JsonWriter json;
    json.beginArray();
    json.value(all);
    json.value(QString("a") + QChar(0xD83D) + "b" + QChar(0xDE00) + QChar(0xD83D));
    json.endArray();
    const boost::json::array read = boost::json::parse(json.take().toStdString()).as_array();
    EXPECT_EQ(QString::fromUtf8(read[0].as_string().data(), qsizetype(read[0].as_string().size())), all);
    EXPECT_EQ(read[1].as_string(), "a\uFFFDb\uFFFD\uFFFD") << "halves of surrogate pairs would make the file unreadable";
}

}  // namespace
