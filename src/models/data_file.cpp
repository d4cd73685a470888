#include "models/data_file.h"

#include <QtConcurrentMap>

#include "models/data_text.h"
#include "models/json_read.h"
#include "util/json.h"
#include "util/json_writer.h"
#include "util/worker.h"

namespace json = boost::json;

namespace {

constexpr const char* kApp = "Tinkerloft Technician Console";
constexpr int kSchema = 1;

/// The memory that a file's records may take. A record has its size even when its text is only "{}", of which
/// a small archive can hold many millions; honest files stay far below.
class Allowance {
public:
    explicit Allowance(std::string_view text)
        : m_left(64'000'000 + 16 * qint64(text.size()) - 350 * std::count(text.begin(), text.end(), '{')) {
        take(0);
    }
    void take(size_t bytes) {
        if ((m_left -= qint64(bytes)) < 0) throw JsonError("more records than content");
    }

private:
    qint64 m_left;
};

/// False when there is no list.
template <class T>
bool readList(JsonStream& in, Records<T>& list, Allowance& memory) {
    list.clear();
    if (!in.skip('[')) {
        in.value();
        return false;
    }
    if (in.skip(']')) return true;
    do {
        const json::value& record = in.value();
        memory.take(sizeof(T));
        if (record.is_object()) list.append(T::fromJson(record.get_object()));
    } while (in.skip(','));
    in.expect(']');
    return true;
}

void readMember(JsonStream& in, const std::string& key, ShopData& data, bool& isShop, Allowance& memory) {
    bool isList = false;
    ShopData::eachList(data, [&](std::string_view listKey, auto& list) {
        if (key != listKey) return;
        isList = true;
        const bool found = readList(in, list, memory);
        if (key == "customers") isShop = found;
    });
    if (isList) return;

    const json::value& value = in.value();
    if (key == "settings")
        data.settings = value.is_object() ? AppSettings::fromJson(value.get_object()) : AppSettings();
    else if (key == "savedAt")
        data.savedAt = models::localTime(&value);
    else if (key == "device")
        data.device = models::text(&value);
    else if (key == "deviceId")
        data.deviceId = models::text(&value);
    else if (key == "writeId")
        data.writeId = models::text(&value);
    else if (key == "link" && value.is_object())
        data.link = jsonText(value);
}

ShopData readText(std::string_view text, bool& isShop) {
    ShopData data;
    isShop = false;
    Allowance memory(text);
    JsonStream in(text);
    in.expect('{');
    if (!in.skip('}')) {
        do {
            const json::value& key = in.value();
            if (!key.is_string()) throw JsonError("a key is not a text");
            const std::string name(key.get_string());
            in.expect(':');
            readMember(in, name, data, isShop, memory);
        } while (in.skip(','));
        in.expect('}');
    }
    if (!in.atEnd()) throw JsonError("text after the end");
    return data;
}

}  // namespace

ShopData readShopData(QByteArrayView text, bool* isShop) {
    if (!QUtf8StringView(text).isValidUtf8()) {  // one bad character must not cost the shop
        const QByteArray mended = QString::fromUtf8(text).toUtf8();
        return readShopData(mended, isShop);
    }
    bool hasCustomers = false;
    ShopData data = readingHalfSurrogates(std::string_view(text.data(), size_t(text.size())),
                                          [&](std::string_view json) { return readText(json, hasCustomers); });
    if (isShop) *isShop = hasCustomers;
    return data;
}

namespace {

template <class T>
void writeRecords(JsonWriter& out, const Records<T>& list, bool secrets) {
    for (const T& record : list) toJson(out, record, secrets);
}

/// Takes what was written so far into `text` and adds the list to them.
template <class T>
void writeInParts(JsonWriter& out, const Records<T>& list, QList<QByteArray>& text) {
    constexpr int kPart = 2000;
    if (list.size() <= kPart) return writeRecords(out, list, true);
    QList<int> parts;
    for (int from = 0; from < list.size(); from += kPart) parts << from;
    const auto textOf = [&](int from) {
        JsonWriter part;
        part.beginArray();
        for (int i = from; i < std::min(from + kPart, list.size()); ++i) toJson(part, list.at(i), true);
        part.endArray();
        return part.take();
    };
    text << out.take();
    text.last().chop(1);  // its bracket: the first part has one, too
    QList<QByteArray> written = QtConcurrent::blockingMapped<QList<QByteArray>>(workers(), parts, textOf);
    for (qsizetype i = 0; i < written.size(); ++i) {
        if (i > 0) written[i][0] = ',';
        written[i].chop(1);
        text << std::move(written[i]);
    }
}

template <class WriteList>
void write(JsonWriter& out, const ShopData& data, bool secrets, WriteList writeList) {
    out.beginObject();
    out.key("app").value(kApp);
    out.key("schema").value(kSchema);
    out.key("savedAt").value(data.savedAt.value_or(DateTime::now()));
    out.key("device").value(data.device);
    out.key("deviceId").value(data.deviceId);
    out.key("writeId").value(data.writeId);
    if (secrets && !data.link.isEmpty()) out.key("link").raw(std::string_view(data.link));
    out.key("settings");
    toJson(out, data.settings, secrets);
    ShopData::eachList(data, [&](std::string_view key, const auto& list) {
        out.key(key);
        out.beginArray();
        writeList(list);
        out.endArray();
    });
    out.endObject();
}

}  // namespace

void writeShopData(JsonWriter& out, const ShopData& data, bool secrets) {
    write(out, data, secrets, [&](const auto& list) { writeRecords(out, list, secrets); });
}

QList<QByteArray> shopDataText(const ShopData& data) {
    QList<QByteArray> text;
    JsonWriter out;
    write(out, data, true, [&](const auto& list) { writeInParts(out, list, text); });
    text << out.take();
    return text;
}
